/*
 * Builds the keyframe suite: keyframes made by default, and the adding, removing and interpolating
 * of keyframes on a float parameter that belongs to no component. The last two cases each make a
 * KeyframeTests object, and so get a parameter, editor and executor of their own. An edit takes
 * two steps: the editor makes an action, the executor runs it. Results are then read from the
 * parameter.
 */
#include "SelfTests.h"
#include <CV/Component/IComponentParam.h>
#include <CV/Core/IAction.h>
#include <Component/Param/CreateComponentParam.h>
#include <Component/Param/IComponentParamPrivate.h>
#include <Core/Executor.h>
#include <Zephyrbase/Keyframe.h>

namespace CV {

/// Keyframes, and video parameters that belong to no component.
class KeyframeTests {
public:
    static Ulvo::TestPtr CreateSuite()
    {
        auto suite = std::make_unique<Ulvo::TestSuite>("keyframe");
        AddTest(*suite, "CreateComponentParams", [](Ulvo::TestContext&) {
            const TickTime myTime(100.0);
            ZB::Keyframe<SInt32> mySInt32Keyframe;
            ZB::Keyframe<float> myFloat32Keyframe;
            mySInt32Keyframe.mPosition = myTime;
            ULVO_CHECK(mySInt32Keyframe.GetPosition() == myTime);
            myFloat32Keyframe.mPosition = myTime;
            ULVO_CHECK(myFloat32Keyframe.GetPosition() == myTime);

            const IComponentParamRef icParam = CreateVideoComponentParam(ZB::kParamType_Int32);
            ULVO_CHECK(icParam != NULL);
            ULVO_CHECK(IComponentParamEditorRef(icParam) != NULL);
        });
        AddTest(*suite, "InsertRemoveKeyframes", [](Ulvo::TestContext&) {
            KeyframeTests test;
            // Each number serves as both time and value, so one array gives the expected positions
            // and values in ascending order.
            const float values[] = {20, 30, 40};
            for (const float value : values) test.AddKeyframe(TickTime(value), value);
            ZB::KeyframeRange<float, ZB::Keyframe<float>> kfVector;
            test.mParam->GetKeyframeList(kTime_Zero, kTime_Max, kfVector);
            ULVO_CHECK(kfVector.mKeyframes.size() == 3);
            for (std::size_t index = 0; index < std::size(values); ++index) {
                ULVO_CHECK(kfVector.mKeyframes[index].GetValue() == values[index]);
                ULVO_CHECK(kfVector.mKeyframes[index].GetPosition() == TickTime(values[index]));
            }

            // The keyframe is found by its position: 30 goes, 20 and 40 stay.
            test.mExecutor->Execute(test.mEditor->CreateRemoveKeyframeAction(TickTime(30.0)));
            // Emptied first, so the count of 2 can come only from the second query.
            kfVector.mKeyframes.clear();
            test.mParam->GetKeyframeList(kTime_Zero, kTime_Max, kfVector);
            ULVO_CHECK(kfVector.mKeyframes.size() == 2);
        });
        AddTest(*suite, "InterpolateKeyframes", [](Ulvo::TestContext&) {
            KeyframeTests test;
            const IComponentParamPrivateRef paramPrivate(test.mParam);
            paramPrivate->SetLowerBound(ZB::ParamValue<float>(0));
            paramPrivate->SetUpperBound(ZB::ParamValue<float>(100));
            test.mExecutor->Execute(test.mEditor->CreateSetTimeVaryingAction(true));
            test.AddKeyframe(TickTime(20.0), 10);
            test.AddKeyframe(TickTime(30.0), 50);
            // Ahead of the first keyframe its value holds: 5 lies before 20, so the answer is 10.
            ULVO_CHECK(GetParamValue<float>(test.mParam, TickTime(5.0)) == 10);
            // Linear in between: 22.5 is a quarter of the way from 20 to 30, so 10 + 0.25 * (50 -
            // 10) = 20. Halfway, at 25, it is 30.
            ULVO_CHECK(GetParamValue<float>(test.mParam, TickTime(22.5)) == 20);
            ULVO_CHECK(GetParamValue<float>(test.mParam, TickTime(25.0)) == 30);
            // Behind the last keyframe its value holds.
            ULVO_CHECK(GetParamValue<float>(test.mParam, TickTime(60.0)) == 50);
        });
        return suite;
    }

private:
    void AddKeyframe(const TickTime& inTime, float inValue)
    {
        const IActionRef addKeyframeAction = mEditor->CreateAddKeyframeAction(ZB::Keyframe<float>(inTime, inValue));
        ULVO_CHECK(addKeyframeAction != NULL);
        mExecutor->Execute(addKeyframeAction);
    }

    const IExecutorRef mExecutor{Executor::Create()};

    const IComponentParamRef mParam = CreateVideoComponentParam(ZB::kParamType_Float32);

    // Must stay below mParam: members are initialised in the order of their declaration, and this
    // one is made from it.
    const IComponentParamEditorRef mEditor{mParam};
};

Ulvo::TestPtr CreateKeyframeTests() { return KeyframeTests::CreateSuite(); }

}
