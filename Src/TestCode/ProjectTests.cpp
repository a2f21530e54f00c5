/*
 * Builds the project suite: bins, clip items and selections are created, filled, renamed, moved,
 * deleted, saved and loaded. Apart from filling selections and a few direct property writes, edits
 * are actions run by an Executor local to the test, so Undo and Redo step through that test's
 * edits alone. The helpers at the end of the class build the objects and read the containers
 * afresh for each comparison. Refused edits are checked for their exception and for contents left
 * as they were. The tests that save share one project builder.
 */
#include "SelfTests.h"
#include "TestFactory.h"
#include <CV/Clip/IMasterClip.h>
#include <CV/Clip/MasterClipFactory.h>
#include <CV/Core/ClassIDs.h>
#include <CV/Core/IAction.h>
#include <CV/Core/IExecutor.h>
#include <CV/Core/IProgress.h>
#include <CV/Core/IProperties.h>
#include <CV/Corvel/Corvel.h>
#include <CV/Media/IMedia.h>
#include <CV/Project/IProject.h>
#include <CV/Project/IProjectItem.h>
#include <CV/Project/Settings.h>
#include <Core/Executor.h>
#include <Core/Serializer.h>
#include <UlvoFoundation/Application.h>
#include <UlvoFoundation/ClassFactory.h>
#include <UlvoFoundation/File.h>
#include <UlvoFoundation/Path.h>
#include <algorithm>
#include <initializer_list>

namespace CV {

// Fills a fresh list on each call, so a call after an edit, undo or redo sees the container as it
// is then. The tests count on direct children only: a clip inside a bin must not show up in the
// root around that bin.
static ProjectItemList GetItems(const IProjectItemContainerRef& inContainer)
{
    ProjectItemList list;
    inContainer->GetItems(list);
    return list;
}

// A linear search with the references' own ==. An empty list gives false, as find returns end() at
// once.
static bool ListContainsItem(const ProjectItemList& inList, const IProjectItemRef& inItem)
{
    return std::find(inList.begin(), inList.end(), inItem) != inList.end();
}
static bool BinIsEmpty(const IProjectItemContainerRef& inContainer) { return GetItems(inContainer).empty(); }

// One edit. A macro, so that a failed check names what the test did.
#define EXECUTE(action, ...)                                                                                           \
    do {                                                                                                               \
        const IActionRef action = __VA_ARGS__;                                                                         \
        ULVO_CHECK(action != NULL);                                                                                    \
        executor->Execute(action);                                                                                     \
    } while (false)

// An edit that asks first whether it can be done.
#define EXECUTE_ALLOWED(editor, Edit, action, argument)                                                                \
    do {                                                                                                               \
        SInt32 whyNot = 0;                                                                                             \
        ULVO_CHECK(editor != NULL);                                                                                    \
        ULVO_CHECK(editor->Query##Edit(argument, whyNot));                                                             \
        ULVO_CHECK(whyNot == 0);                                                                                       \
        EXECUTE(action, editor->Create##Edit##Action(argument));                                                       \
    } while (false)

// Has static methods only. The tests are lambdas that share no state through the class, and being
// written inside a member function they may call its private helpers.
class ProjectTests {
public:
    static Ulvo::TestPtr CreateSuite()
    {
        auto suite = std::make_unique<Ulvo::TestSuite>("project");
        // Has no check of its own: the checks inside the helper are the test. The same goes for
        // the other cases that only call a Create method.
        AddTest(*suite, "CreateProject", [](Ulvo::TestContext&) { CreateProject(); });
        AddTest(*suite, "GetTheRoot", [](Ulvo::TestContext&) { GetTheRoot(CreateProject()); });
        AddTest(*suite, "GetTheRootName", [](Ulvo::TestContext&) {
            // The project is gone: while there is one, the root bears its name.
            const IProjectItemRef root = GetTheRoot(CreateProject());
            // The reference to the project was a temporary and ended with the statement above; the
            // test goes on with the root alone.
            ULVO_CHECK(root != NULL);
            ULVO_CHECK(root->GetName() == Ulvo_STR("Root Bin"));
        });
        AddTest(*suite, "CreateABin", [](Ulvo::TestContext&) {
            const IProjectItemRef newBin = CreateBin(u"New Bin");
            ULVO_CHECK(newBin != NULL);
            ULVO_CHECK(newBin->GetName() == Ulvo_STR("New Bin"));
        });
        AddTest(*suite, "CreateAClipItem", [](Ulvo::TestContext&) { CreateClipItem(); });
        AddTest(*suite, "CreateAnItemSelection", [](Ulvo::TestContext&) { CreateItemSelection(); });
        AddTest(*suite, "AddABinToAnItemSelection", [](Ulvo::TestContext&) {
            const IProjectItemRef addedBinItem = CreateBin(u"New Bin");
            ULVO_CHECK(addedBinItem != NULL);
            const IProjectItemSelectionRef itemSelection = CreateItemSelection();
            itemSelection->AddItem(addedBinItem);
            ULVO_CHECK(SelectionContainsItemOnly(itemSelection, addedBinItem));
        });
        AddTest(*suite, "AddAClipItemToAnItemSelection", [](Ulvo::TestContext&) {
            const IProjectItemRef clipItem = CreateClipItem();
            ULVO_CHECK(clipItem != NULL);
            const IProjectItemSelectionRef itemSelection = CreateItemSelection();
            itemSelection->AddItem(clipItem);
            ULVO_CHECK(SelectionContainsItemOnly(itemSelection, clipItem));
        });
        AddTest(*suite, "CantAddAClipToAnItemSelectionTwice", [](Ulvo::TestContext&) {
            const IProjectItemRef clipItem = CreateClipItem();
            ULVO_CHECK(clipItem != NULL);
            const IProjectItemSelectionRef itemSelection = CreateItemSelection();
            itemSelection->AddItem(clipItem);
            try {
                itemSelection->AddItem(clipItem);
                // Reached only if the second AddItem raised nothing, so the test fails here. An
                // exception of another type is not caught and leaves the lambda.
                ULVO_CHECK(false);
            } catch (exItemAlreadyInSelection&) {
            }
            // The refused add must not leave a second entry: the count is still one.
            ULVO_CHECK(SelectionContainsItemOnly(itemSelection, clipItem));
        });
        AddTest(*suite, "AddFourClipsToAnItemSelection", [](Ulvo::TestContext&) { CreateSelectionWithFourClips(); });
        // The item is made before the helper makes its project, so it comes to the root from
        // outside.
        AddTest(*suite, "AddAClipToTheRoot", [](Ulvo::TestContext&) { CheckAddingToTheRoot(CreateClipItem()); });
        AddTest(*suite, "AddABinToTheRoot", [](Ulvo::TestContext&) { CheckAddingToTheRoot(CreateBin(u"New Bin")); });
        AddTest(*suite, "AddFourClipsToABin", [](Ulvo::TestContext&) {
            // EXECUTE and EXECUTE_ALLOWED use the name executor without taking it as an argument,
            // so a test that uses them needs a local of that name.
            const IExecutorRef executor(Executor::Create());
            const IProjectItemSelectionRef itemSelection = CreateSelectionWithFourClips();
            const IProjectItemRef newBin = CreateBin(u"New Bin"); // of no project
            ULVO_CHECK(newBin != NULL);
            const IProjectItemContainerActionsRef binActions(newBin);
            // AddItems is pasted into two names: QueryAddItems is asked first and must leave
            // whyNot at 0, then CreateAddItemsAction makes the action that is run.
            EXECUTE_ALLOWED(binActions, AddItems, addItemsAction, itemSelection);
            // The selection that was added is also the expected content, whatever order the bin
            // keeps.
            ULVO_CHECK(BinContainsSelection(IProjectItemContainerRef(newBin), itemSelection));
            executor->Undo();
            ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(newBin)));
            executor->Redo();
            ULVO_CHECK(BinContainsSelection(IProjectItemContainerRef(newBin), itemSelection));
        });
        AddTest(*suite, "CantAddABinToItself", [](Ulvo::TestContext&) {
            const IExecutorRef executor(Executor::Create());
            const IProjectItemRef binAItem = CreateBin(u"Bin");
            ULVO_CHECK(binAItem != NULL);
            const IProjectItemContainerActionsRef binActions(binAItem);
            ULVO_CHECK(binActions != NULL);
            // Starts at 0, which stands for no objection in the allowed edits, so a reason found
            // here was written by the query.
            SInt32 whyNot = 0;
            ULVO_CHECK(!binActions->QueryAddItem(binAItem, whyNot));
            ULVO_CHECK(whyNot == kCannotAddAProjectItemToItself);

            // Making the action is expected to work although the query said no. The refusal comes
            // when the executor runs it, and only that call is inside the try.
            const IActionRef addBinAction = binActions->CreateAddItemAction(binAItem);
            ULVO_CHECK(addBinAction != NULL);
            try {
                executor->Execute(addBinAction);
                ULVO_CHECK(false);
            } catch (exCantAddItemToItemItContains&) {
            }
            // The failed edit must leave no trace, so the bin is still empty.
            ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(binAItem)));
        });
        AddTest(*suite, "CantAddABinToABinItContains", [](Ulvo::TestContext&) {
            const IExecutorRef executor(Executor::Create());
            const IProjectItemRef binAItem = CreateBin(u"Bin A");
            ULVO_CHECK(binAItem != NULL);
            const IProjectItemRef binBItem = CreateBin(u"Bin B");
            ULVO_CHECK(binBItem != NULL);
            // Bin A takes Bin B with no project around them, so the rule about nesting is tested
            // on the bins alone.
            EXECUTE(addBinAction, IProjectItemContainerActionsRef(binAItem)->CreateAddItemAction(binBItem));
            ULVO_CHECK(ContainerContainsItemOnly(IProjectItemContainerRef(binAItem), binBItem));
            ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(binBItem)));

            const IProjectItemContainerActionsRef binActions(binBItem);
            ULVO_CHECK(binActions != NULL);
            SInt32 whyNot = 0;
            // The other way round would close a loop: A holds B, so B must not take A.
            ULVO_CHECK(!binActions->QueryAddItem(binAItem, whyNot));
            // Another reason than for a bin added to itself, though both cases raise the same
            // exception.
            ULVO_CHECK(whyNot == kCannotAddAProjectItemToAnItemItContains);
            try {
                // Here the action is made inside the try, so the exception may come from making it
                // or from running it.
                executor->Execute(binActions->CreateAddItemAction(binAItem));
                ULVO_CHECK(false);
            } catch (exCantAddItemToItemItContains&) {
            }
            // Both bins are read again, since an edit that failed halfway could have changed
            // either one.
            ULVO_CHECK(ContainerContainsItemOnly(IProjectItemContainerRef(binAItem), binBItem));
            ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(binBItem)));
        });
        AddTest(*suite, "RenameAnItem", [](Ulvo::TestContext&) {
            const IExecutorRef executor(Executor::Create());
            const IProjectItemRef clipItem = CreateClipItem();
            const IProjectItemActionsRef clipItemActions(clipItem);
            ULVO_CHECK(clipItemActions != NULL);
            const UTF16String newName = u"Candlestick";
            // The rename query takes a name instead of an item, but keeps the same contract: true,
            // with whyNot left at 0.
            SInt32 whyNot = 0;
            ULVO_CHECK(clipItemActions->QueryRenameItem(newName, whyNot));
            ULVO_CHECK(whyNot == 0);
            const IActionRef renameItemAction = clipItemActions->CreateRenameItemAction(newName);
            ULVO_CHECK(renameItemAction != NULL);

            // Read before Execute and kept as a string of its own, because the item's name changes
            // with the action. Undo must bring back this text, and Redo the new one.
            const UTF16String oldName = clipItem->GetName();
            executor->Execute(renameItemAction);
            UTF16String name = clipItem->GetName();
            ULVO_CHECK(name == newName);
            executor->Undo();
            name = clipItem->GetName();
            ULVO_CHECK(name == oldName);
            executor->Redo();
            name = clipItem->GetName();
            ULVO_CHECK(name == newName);
        });
        AddTest(*suite, "SetAnItemPropertyWithoutUndo", [](Ulvo::TestContext&) {
            const IPropertiesRef clipProperties(CreateClipItem());
            ULVO_CHECK(clipProperties != NULL);
            const ImmutableString key = ImmutableString::CreateStatic("long.property");
            const UInt64 value = 1500;
            // Written straight to the item, with no action and no executor, so there is nothing to
            // undo. The value is not persistent, yet must be readable right away.
            clipProperties->SetValue(key, value, /*inPersistent=*/false);

            // Starts at 0 and not at 1500, so the comparison holds only if GetValue has filled it.
            UInt64 value2 = 0;
            const bool found = clipProperties->GetValue(key, value2);
            ULVO_CHECK(found);
            ULVO_CHECK(value == value2);
        });
        AddTest(*suite, "SetAnItemPropertyWithUndo", [](Ulvo::TestContext&) {
            const IExecutorRef executor(Executor::Create());
            const IProjectItemRef clipItem = CreateClipItem();
            const IPropertiesRef clipProperties(clipItem);
            ULVO_CHECK(clipProperties != NULL);
            // One item seen through two interfaces: propertyActions makes the change,
            // clipProperties reads the result.
            const IPropertyActionsRef propertyActions(clipItem);
            ULVO_CHECK(propertyActions != NULL);
            const ImmutableString key = ImmutableString::CreateStatic("long.prop");
            const UInt32 value = 66;
            const IActionRef setItemPropertyAction = propertyActions->CreateSetValueAction(key, value);
            ULVO_CHECK(setItemPropertyAction != NULL);
            // Each read gets a variable with a start value of its own, none of them 66. A key that
            // is not there must give false and leave the variable alone, so 17 stays 17.
            UInt32 value2 = 17;
            bool found = clipProperties->GetValue(key, value2);
            ULVO_CHECK(!found);
            ULVO_CHECK(value2 == 17);

            executor->Execute(setItemPropertyAction);
            // 33 must become 66. With one shared variable, a result from an earlier read could
            // pass for a new one.
            UInt32 value3 = 33;
            found = clipProperties->GetValue(key, value3);
            ULVO_CHECK(found);
            ULVO_CHECK(value3 == value);

            // Undo must take the property away, not set it to some default: nothing is found, and
            // 44 stays.
            executor->Undo();
            UInt32 value4 = 44;
            found = clipProperties->GetValue(key, value4);
            ULVO_CHECK(!found);
            ULVO_CHECK(value4 == 44);

            // Redo must bring back the property with its value: 55 becomes 66.
            executor->Redo();
            UInt32 value5 = 55;
            found = clipProperties->GetValue(key, value5);
            ULVO_CHECK(found);
            ULVO_CHECK(value5 == value);
        });
        AddTest(*suite, "MoveAClipFromTheRootToASubBin", [](Ulvo::TestContext&) {
            const IExecutorRef executor(Executor::Create());
            const IProjectRef project = CreateProject();
            const IProjectItemRef root = GetTheRoot(project);
            const IProjectItemRef binItem = CreateBin(u"New Bin");
            ULVO_CHECK(binItem != NULL);
            const IProjectItemRef clipItem = CreateClipItem();
            ULVO_CHECK(clipItem != NULL);
            const IProjectItemSelectionRef selection = CreateItemSelection({binItem, clipItem});
            const IProjectItemContainerActionsRef binActions(root);
            // Bin and clip start side by side in the root. This is an edit of its own, so the
            // single Undo further down takes back only the move.
            EXECUTE_ALLOWED(binActions, AddItems, addItemsAction, selection);
            // Captures by reference and reads the containers on each call, so the same lambda
            // serves after the setup and after the undo.
            const auto checkBefore = [&] {
                ULVO_CHECK(BinContainsSelection(IProjectItemContainerRef(root), selection));
                ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(binItem)));
            };
            checkBefore();

            const IProjectItemContainerActionsRef binActions2(binItem);
            // The bin that receives the clip makes the action. The clip's old container is not
            // passed in, so the move itself has to take the clip out of there.
            EXECUTE_ALLOWED(binActions2, MoveItem, moveAction, clipItem);
            const auto checkAfter = [&] {
                ULVO_CHECK(ContainerContainsItemOnly(IProjectItemContainerRef(binItem), clipItem));
                // A move and not a copy: the root must have lost the clip and kept the bin.
                ULVO_CHECK(ContainerContainsItemOnly(IProjectItemContainerRef(root), binItem));
            };
            checkAfter();

            executor->Undo();
            checkBefore();

            executor->Redo();
            checkAfter();
        });
        AddTest(*suite, "MoveThreeClipsFromOneBinToAnother", [](Ulvo::TestContext&) {
            const IExecutorRef executor(Executor::Create());
            const IProjectRef project = CreateProject();
            const IProjectItemRef root = GetTheRoot(project);
            const IProjectItemRef binAItem = CreateBin(u"Bin A"), binBItem = CreateBin(u"Bin B");
            // Also the expected content of the root throughout the test, because the bins
            // themselves stay where they are.
            const IProjectItemSelectionRef binSelection = CreateItemSelection({binAItem, binBItem});
            const IProjectItemContainerActionsRef rootActions(root);
            EXECUTE_ALLOWED(rootActions, AddItems, addBinsAction, binSelection);
            ULVO_CHECK(BinContainsSelection(IProjectItemContainerRef(root), binSelection));
            ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(binAItem)));
            ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(binBItem)));

            const IProjectItemRef clip1Item = CreateClipItem(), clip2Item = CreateClipItem(),
                                  clip3Item = CreateClipItem();
            const IProjectItemSelectionRef clipSelection = CreateItemSelection({clip1Item, clip2Item, clip3Item});
            const IProjectItemContainerActionsRef binAActions(binAItem);
            // Fills Bin A only, so the three clips of the move share one source. Here the clips
            // enter the project by way of a bin that is already in the root.
            EXECUTE_ALLOWED(binAActions, AddItems, addClipsAction, clipSelection);
            // Looks at all three containers, so a clip that went astray into the root would show
            // as well.
            const auto checkBefore = [&] {
                ULVO_CHECK(BinContainsSelection(IProjectItemContainerRef(root), binSelection));
                ULVO_CHECK(BinContainsSelection(IProjectItemContainerRef(binAItem), clipSelection));
                ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(binBItem)));
            };
            checkBefore();

            const IProjectItemContainerActionsRef binBActions(binBItem);
            // One action moves three clips, so a single Undo must bring back all of them.
            EXECUTE_ALLOWED(binBActions, MoveItems, moveAction, clipSelection);
            const auto checkAfter = [&] {
                ULVO_CHECK(BinContainsSelection(IProjectItemContainerRef(root), binSelection));
                ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(binAItem)));
                ULVO_CHECK(BinContainsSelection(IProjectItemContainerRef(binBItem), clipSelection));
            };
            checkAfter();

            executor->Undo();
            checkBefore();

            executor->Redo();
            checkAfter();
        });
        AddTest(*suite, "MoveTwoSeparateClipsIntoAThirdBin", [](Ulvo::TestContext&) {
            const IExecutorRef executor(Executor::Create());
            const IProjectRef project = CreateProject();
            const IProjectItemRef root = GetTheRoot(project);
            const IProjectItemRef binAItem = CreateBin(u"Bin A"), binBItem = CreateBin(u"Bin B"),
                                  binCItem = CreateBin(u"Bin C");
            const IProjectItemSelectionRef binSelection = CreateItemSelection({binAItem, binBItem, binCItem});
            const IProjectItemContainerActionsRef rootActions(root);
            EXECUTE_ALLOWED(rootActions, AddItems, addBinsAction, binSelection);
            ULVO_CHECK(BinContainsSelection(IProjectItemContainerRef(root), binSelection));
            ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(binAItem)));
            ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(binBItem)));
            ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(binCItem)));

            const IProjectItemRef clip1Item = CreateClipItem(), clip2Item = CreateClipItem();
            const IProjectItemContainerActionsRef binAActions(binAItem);
            // Single items this time, one for each of two bins, so that the move below has two
            // sources.
            EXECUTE_ALLOWED(binAActions, AddItem, addClip1Action, clip1Item);
            ULVO_CHECK(ContainerContainsItemOnly(IProjectItemContainerRef(binAItem), clip1Item));
            // An add to one bin must not touch its siblings, so they are checked after each step.
            ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(binBItem)));
            ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(binCItem)));

            const IProjectItemContainerActionsRef binBActions(binBItem);
            EXECUTE_ALLOWED(binBActions, AddItem, addClip2Action, clip2Item);
            ULVO_CHECK(ContainerContainsItemOnly(IProjectItemContainerRef(binAItem), clip1Item));
            ULVO_CHECK(ContainerContainsItemOnly(IProjectItemContainerRef(binBItem), clip2Item));
            ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(binCItem)));

            const IProjectItemSelectionRef moveSelection = CreateItemSelection({clip1Item, clip2Item});
            const IProjectItemContainerActionsRef binCActions(binCItem);
            // The clips come from different bins, yet one selection and one action carry them to
            // Bin C.
            EXECUTE_ALLOWED(binCActions, MoveItems, moveAction, moveSelection);
            const auto checkAfter = [&] {
                ULVO_CHECK(BinContainsSelection(IProjectItemContainerRef(root), binSelection));
                ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(binAItem)));
                ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(binBItem)));
                ULVO_CHECK(BinContainsSelection(IProjectItemContainerRef(binCItem), moveSelection));
            };
            checkAfter();

            // The action must know the source of each clip: clip 1 goes back to Bin A and clip 2
            // to Bin B, not both into the same bin.
            executor->Undo();
            ULVO_CHECK(BinContainsSelection(IProjectItemContainerRef(root), binSelection));
            ULVO_CHECK(ContainerContainsItemOnly(IProjectItemContainerRef(binAItem), clip1Item));
            ULVO_CHECK(ContainerContainsItemOnly(IProjectItemContainerRef(binBItem), clip2Item));
            ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(binCItem)));

            executor->Redo();
            checkAfter();
        });
        AddTest(*suite, "CantMoveABinToABinItContains", [](Ulvo::TestContext&) {
            const IExecutorRef executor(Executor::Create());
            const IProjectRef project = CreateProject();
            const IProjectItemRef root = GetTheRoot(project);
            const IProjectItemRef binAItem = CreateBin(u"Bin A"), binBItem = CreateBin(u"Bin B");
            const IProjectItemContainerActionsRef rootActions(root);
            // EXECUTE_ALLOWED declares a whyNot inside its own block, so this one is still 0 when
            // QueryMoveItem gets it.
            SInt32 whyNot = 0;
            EXECUTE_ALLOWED(rootActions, AddItem, addBinAAction, binAItem);
            ULVO_CHECK(ContainerContainsItemOnly(IProjectItemContainerRef(root), binAItem));
            ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(binAItem)));

            const IProjectItemContainerActionsRef binAActions(binAItem);
            // Now the root holds Bin A, and Bin A holds Bin B. A move of A into B would tie the
            // two into a loop cut off from the root.
            EXECUTE_ALLOWED(binAActions, AddItem, addBinBAction, binBItem);
            const auto checkBins = [&] {
                ULVO_CHECK(ContainerContainsItemOnly(IProjectItemContainerRef(root), binAItem));
                ULVO_CHECK(ContainerContainsItemOnly(IProjectItemContainerRef(binAItem), binBItem));
                ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(binBItem)));
            };
            checkBins();

            const IProjectItemContainerActionsRef binBActions(binBItem);
            ULVO_CHECK(binBActions != NULL);
            // A move is refused with the same reason as an add of a bin to one it contains.
            ULVO_CHECK(!binBActions->QueryMoveItem(binAItem, whyNot));
            ULVO_CHECK(whyNot == kCannotAddAProjectItemToAnItemItContains);
            try {
                executor->Execute(binBActions->CreateMoveItemAction(binAItem));
                ULVO_CHECK(false);
            } catch (exCantAddItemToItemItContains&) {
            }
            // The three levels must be intact. A move that took Bin A out of the root before it
            // failed would show here.
            checkBins();
        });
        AddTest(*suite, "CantMoveASelectionToABinItContains", [](Ulvo::TestContext&) {
            const IExecutorRef executor(Executor::Create());
            const IProjectRef project = CreateProject();
            const IProjectItemRef root = GetTheRoot(project);
            const IProjectItemRef binAItem = CreateBin(u"Bin A"), binBItem = CreateBin(u"Bin B"),
                                  binCItem = CreateBin(u"Bin C");
            // Only Bin A stands in the way of the move below, as it will contain the target, Bin
            // B. Bin C does not.
            const IProjectItemSelectionRef binSelection = CreateItemSelection({binAItem, binCItem});
            const IProjectItemContainerActionsRef rootActions(root);
            SInt32 whyNot = 0;
            EXECUTE_ALLOWED(rootActions, AddItems, addBinAAction, binSelection);
            ULVO_CHECK(BinContainsSelection(IProjectItemContainerRef(root), binSelection));
            ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(binAItem)));
            ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(binCItem)));

            const IProjectItemContainerActionsRef binAActions(binAItem);
            // Bin B enters through Bin A and is no part of binSelection, so the root must go on
            // showing just A and C.
            EXECUTE_ALLOWED(binAActions, AddItem, addBinBAction, binBItem);
            const auto checkBins = [&] {
                ULVO_CHECK(BinContainsSelection(IProjectItemContainerRef(root), binSelection));
                ULVO_CHECK(ContainerContainsItemOnly(IProjectItemContainerRef(binAItem), binBItem));
                ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(binBItem)));
                ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(binCItem)));
            };
            checkBins();

            const IProjectItemContainerActionsRef binBActions(binBItem);
            ULVO_CHECK(binBActions != NULL);
            // One unfit item is enough to refuse the whole selection.
            ULVO_CHECK(!binBActions->QueryMoveItems(binSelection, whyNot));
            ULVO_CHECK(whyNot == kCannotAddAProjectItemToAnItemItContains);
            try {
                executor->Execute(binBActions->CreateMoveItemsAction(binSelection));
                ULVO_CHECK(false);
            } catch (exCantAddItemToItemItContains&) {
            }
            // All or nothing: Bin C, too, must still be in the root, and Bin B still empty.
            checkBins();
        });
        AddTest(*suite, "ChangingASelectionAfterMovingDoesntAffectUndo", [](Ulvo::TestContext&) {
            const IExecutorRef executor(Executor::Create());
            const IProjectRef project = CreateProject();
            const IProjectItemRef root = GetTheRoot(project);
            const IProjectItemRef binAItem = CreateBin(u"Bin A"), binBItem = CreateBin(u"Bin B");
            const IProjectItemSelectionRef binSelection = CreateItemSelection({binAItem, binBItem});
            // Plain EXECUTE, so no query is asked first; this case is about what the action does
            // on undo.
            EXECUTE(addBinsAction, IProjectItemContainerActionsRef(root)->CreateAddItemsAction(binSelection));
            ULVO_CHECK(BinContainsSelection(IProjectItemContainerRef(root), binSelection));
            ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(binAItem)));
            ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(binBItem)));

            const IProjectItemRef clip1Item = CreateClipItem(), clip2Item = CreateClipItem(),
                                  clip3Item = CreateClipItem();
            // Stays unchanged as the expected content. The move gets a second selection with the
            // same three clips.
            const IProjectItemSelectionRef clipSelection = CreateItemSelection({clip1Item, clip2Item, clip3Item});
            EXECUTE(addClipsAction, IProjectItemContainerActionsRef(binAItem)->CreateAddItemsAction(clipSelection));
            const auto checkBefore = [&] {
                ULVO_CHECK(BinContainsSelection(IProjectItemContainerRef(root), binSelection));
                ULVO_CHECK(BinContainsSelection(IProjectItemContainerRef(binAItem), clipSelection));
                ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(binBItem)));
            };
            checkBefore();

            const IProjectItemSelectionRef moveSelection = CreateItemSelection({clip1Item, clip2Item, clip3Item});
            EXECUTE(moveAction, IProjectItemContainerActionsRef(binBItem)->CreateMoveItemsAction(moveSelection));
            const auto checkAfter = [&] {
                ULVO_CHECK(BinContainsSelection(IProjectItemContainerRef(root), binSelection));
                ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(binAItem)));
                // Compared with clipSelection and not with moveSelection, so three clips are still
                // expected once moveSelection has lost one.
                ULVO_CHECK(BinContainsSelection(IProjectItemContainerRef(binBItem), clipSelection));
            };
            checkAfter();

            // The change falls between the move and its undo and leaves two clips in the
            // selection. The action has to go by the items it moved, not by what the selection
            // holds later.
            moveSelection->RemoveItem(clip1Item);
            // All three clips must return to Bin A. An action that read the selection again would
            // leave clip 1 behind in Bin B.
            executor->Undo();
            checkBefore();

            // Redo is held to the same: three clips in Bin B, clip 1 among them.
            executor->Redo();
            checkAfter();
        });
        AddTest(*suite, "DeleteAnItemFromTheRoot", [](Ulvo::TestContext&) {
            const IExecutorRef executor(Executor::Create());
            const IProjectRef project = CreateProject();
            const IProjectItemRef addedItem = CreateBin(u"New Bin");
            ULVO_CHECK(addedItem != NULL);
            const IProjectItemRef root = GetTheRoot(project);
            EXECUTE(addItemAction, IProjectItemContainerActionsRef(root)->CreateAddItemAction(addedItem));
            ULVO_CHECK(ContainerContainsItemOnly(IProjectItemContainerRef(root), addedItem));

            // The item itself is asked for its deletion, so the container around it need not be
            // named.
            const IProjectItemActionsRef itemActions(addedItem);
            ULVO_CHECK(itemActions != NULL);
            SInt32 whyNot = 0;
            // This query takes no item, while EXECUTE_ALLOWED always passes an argument, so its
            // steps are written out here.
            ULVO_CHECK(itemActions->QueryDeleteItem(whyNot));
            ULVO_CHECK(whyNot == 0);
            EXECUTE(deleteItemAction, itemActions->CreateDeleteItemAction());
            ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(root)));
            // The test holds addedItem all along, so it can check that this very item returns to
            // the root.
            executor->Undo();
            ULVO_CHECK(ContainerContainsItemOnly(IProjectItemContainerRef(root), addedItem));
            executor->Redo();
            ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(root)));
        });
        AddTest(*suite, "DeleteFourItemsFromTheRoot", [](Ulvo::TestContext&) {
            const IExecutorRef executor(Executor::Create());
            const IProjectRef project = CreateProject();
            const IProjectItemRef root = GetTheRoot(project);
            const IProjectItemSelectionRef itemSelection = CreateSelectionWithFourClips();
            EXECUTE(addItemsAction, IProjectItemContainerActionsRef(root)->CreateAddItemsAction(itemSelection));
            ULVO_CHECK(BinContainsSelection(IProjectItemContainerRef(root), itemSelection));

            SInt32 whyNot = 0;
            // Several items are deleted through the project. The query takes the selection alone
            // but the action wants a further flag, so EXECUTE_ALLOWED does not fit here either.
            ULVO_CHECK(project->QueryDeleteItems(itemSelection, whyNot));
            ULVO_CHECK(whyNot == 0);
            EXECUTE(deleteItemsAction, project->CreateDeleteItemsAction(itemSelection, /*inDeleteChildClips=*/true));
            ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(root)));
            // A single Undo must restore the four clips together, as they went in one action.
            executor->Undo();
            ULVO_CHECK(BinContainsSelection(IProjectItemContainerRef(root), itemSelection));
            executor->Redo();
            ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(root)));
        });
        AddTest(*suite, "DeleteNestedItems", [](Ulvo::TestContext&) {
            const IExecutorRef executor(Executor::Create());
            const IProjectRef project = CreateProject();
            const IProjectItemRef binA = CreateBin(u"Bin A");
            const IProjectItemRef root = GetTheRoot(project);
            // Not const, because the variable takes the second add as well.
            IActionRef addItemAction = IProjectItemContainerActionsRef(root)->CreateAddItemAction(binA);
            ULVO_CHECK(addItemAction != NULL);
            executor->Execute(addItemAction);
            ULVO_CHECK(ContainerContainsItemOnly(IProjectItemContainerRef(root), binA));

            const IProjectItemRef binB = CreateBin(u"Bin B");
            // Bin B goes into a bin that is already in the root, so the nesting is built from the
            // top down.
            addItemAction = IProjectItemContainerActionsRef(binA)->CreateAddItemAction(binB);
            ULVO_CHECK(addItemAction != NULL);
            executor->Execute(addItemAction);
            ULVO_CHECK(ContainerContainsItemOnly(IProjectItemContainerRef(root), binA));
            ULVO_CHECK(ContainerContainsItemOnly(IProjectItemContainerRef(binA), binB));

            // Bin B is selected along with Bin A, which contains it, so the deletion meets it
            // twice: by itself and through its parent. One action has to cope with both.
            EXECUTE(deleteItemsAction,
                    project->CreateDeleteItemsAction(CreateItemSelection({binA, binB}), /*inDeleteChildClips=*/true));
            ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(root)));
            // One Undo must rebuild the nesting: Bin B belongs back in Bin A, not beside it in the
            // root.
            executor->Undo();
            ULVO_CHECK(ContainerContainsItemOnly(IProjectItemContainerRef(root), binA));
            ULVO_CHECK(ContainerContainsItemOnly(IProjectItemContainerRef(binA), binB));
            executor->Redo();
            ULVO_CHECK(BinIsEmpty(IProjectItemContainerRef(root)));
        });
        AddTest(*suite, "CantDeleteTheSameItemTwice", [](Ulvo::TestContext&) {
            const IExecutorRef executor(Executor::Create());
            const IProjectRef project = CreateProject();
            const IProjectItemRef root = GetTheRoot(project);
            const IProjectItemRef clip1Item = CreateClipItem();
            ULVO_CHECK(clip1Item != NULL);
            EXECUTE(addItemAction, IProjectItemContainerActionsRef(root)->CreateAddItemAction(clip1Item));
            ULVO_CHECK(ContainerContainsItemOnly(IProjectItemContainerRef(root), clip1Item));

            // Collects actions as an ICompoundActionRef. The executor later gets the same object
            // as a plain IActionRef and runs it as a single edit.
            const ICompoundActionRef compoundAction(Ulvo::CreateClassInstanceRef(kCompoundActionClassID));
            ULVO_CHECK(compoundAction != NULL);
            const IProjectItemActionsRef projectItemActions(clip1Item);
            ULVO_CHECK(projectItemActions != NULL);
            const IActionRef deleteItemAction = projectItemActions->CreateDeleteItemAction();
            ULVO_CHECK(deleteItemAction != NULL);
            // The same action is entered twice. Its first run takes the clip out of the root, so
            // the second one finds it in no container and must raise the exception.
            compoundAction->AddAction(deleteItemAction);
            compoundAction->AddAction(deleteItemAction);
            const IActionRef action(compoundAction);
            ULVO_CHECK(action != NULL);
            try {
                executor->Execute(action);
                ULVO_CHECK(false);
            } catch (exProjectItemNotInAContainer&) {
            }
            // The first deletion had gone through by then, so it must have been taken back when
            // the second one failed: a compound action is done as a whole or not at all.
            ULVO_CHECK(ContainerContainsItemOnly(IProjectItemContainerRef(root), clip1Item));
        });
        // It leaves its file beside the program.
        AddTest(*suite, "WriteAProjectToDisk", [](Ulvo::TestContext&) {
            const IProjectRef project = CreateAProjectToSerialize(u"ProjectTests Project 1");
            ULVO_CHECK(project != NULL);
            const UTF16String folder = GetProgramFolder();
            // A writable program folder gets a fixed name, so the next run writes to the same
            // path. Without one, MakeTempPath gives a unique path instead.
            const UTF16String path = folder.empty() ? MakeTempPath(folder) : folder + u"testprojectfile";
            const Result result = project->Save(path, /*inUpdate=*/true, {});
            // Only the temporary file is removed. The result is checked afterwards, so a failed
            // save does not skip the deletion.
            if (folder.empty()) Ulvo::File::Delete(path);
            ULVO_CHECK(ResultSucceeded(result));
        });
        AddTest(*suite, "LoadAProjectFromDisk", [](Ulvo::TestContext&) {
            const IProjectRef project = CreateAProjectToSerialize(u"ProjectTests Project 2");
            // A unique path, so the test can't load a file that some other run has left.
            const UTF16String path = MakeTempPath(GetProgramFolder());
            ULVO_CHECK(ResultSucceeded(project->Save(path, /*inUpdate=*/true, {})));

            IProjectRef loaded;
            // Loads into a second project while the first is still held, so the two can be
            // compared side by side.
            const Result result = GetCorvel()->LoadProject(path, {}, loaded);
            // Deleted before the result is checked, so a failed load does not leave the file
            // behind. The comparison below then works on the loaded objects alone.
            Ulvo::File::Delete(path);
            ULVO_CHECK(ResultSucceeded(result));
            // The loaded project must know the path it came from.
            ULVO_CHECK(loaded->GetFullPath() == path);
            CheckSameItems(loaded->GetRootProjectItem(), project->GetRootProjectItem());
        });
        AddTest(*suite, "WriteAProjectToString", [](Ulvo::TestContext&) {
            const IProjectRef project = CreateAProjectToSerialize(u"ProjectTests Project 3");
            // Noted and not assumed to be true or false: whatever the state is after the helper's
            // edits, writing to a string must not change it.
            const bool wasDirty = project->IsProjectDirty();
            std::string text;
            // This overload of Save fills a string and needs no path, so there is no file to
            // remove.
            ULVO_CHECK(ResultSucceeded(project->Save({}, text)));
            ULVO_CHECK(project->IsProjectDirty() == wasDirty);

            IProjectRef loaded;
            // The text goes back through the Serializer, since LoadProject wants a path. The
            // loaded project must match the first one just as it does after a trip through a file.
            ULVO_CHECK(
                ResultSucceeded(Serializer::LoadObject(text, ImmutableString::CreateStatic("Project"), {}, loaded)));
            CheckSameItems(loaded->GetRootProjectItem(), project->GetRootProjectItem());
        });
        return suite;
    }

private:
    // Shared by the tests for a clip item and for a bin. The project is new on each call, so the
    // item must end up alone in the root.
    static void CheckAddingToTheRoot(const IProjectItemRef& inItem)
    {
        ULVO_CHECK(inItem != NULL);
        const IExecutorRef executor(Executor::Create());
        const IProjectRef project = CreateProject();
        const IProjectItemRef root = GetTheRoot(project);
        const IProjectItemContainerActionsRef rootActions(root);
        EXECUTE_ALLOWED(rootActions, AddItem, addItemAction, inItem);
        const IProjectItemContainerRef container(root);
        ULVO_CHECK(container != NULL);
        // A list is a snapshot, so it is fetched again after Undo and after Redo: 1 item, then 0,
        // then 1.
        ProjectItemList list = GetItems(container);
        ULVO_CHECK(list.size() == 1);
        ULVO_CHECK(*list.begin() == inItem);

        executor->Undo();
        list = GetItems(container);
        ULVO_CHECK(list.size() == 0);

        executor->Redo();
        list = GetItems(container);
        ULVO_CHECK(list.size() == 1);
        ULVO_CHECK(*list.begin() == inItem);
    }

    // Empty for a user who may not write there.
    static UTF16String GetProgramFolder()
    {
        const Ulvo::Application* const appInstance = Ulvo::Application::Instance();
        ULVO_CHECK(appInstance != NULL);
        const UTF16String folder = appInstance->GetApplicationFolder();
        // The path is passed on only if the folder can be written to. Callers take the empty
        // string as the sign to turn to the temporary files.
        return Ulvo::Directory::ConstructDirectory(folder).IsDirectoryWriteable() ? folder : UTF16String();
    }

    // In the folder for temporary files if inFolder is empty. Whoever saves "testprojectfile" removes what looks like a
    // leftover of that, so this has another name.
    static UTF16String MakeTempPath(const UTF16String& inFolder)
    {
        // No separator is added here, so a folder passed in has to end with its own.
        return Ulvo::File::MakeUniqueTempPath(inFolder + u"loadedprojectfile");
    }

    // Value can't be deduced from the parameters, so the caller names it. It sets the type in
    // which the property is read from both items.
    template <class Value>
    static void CheckSameProperty(const IProjectItemRef& inLoaded, const IProjectItemRef& inSaved, const char* inKey)
    {
        const ImmutableString key = ImmutableString::CreateStatic(inKey);
        // The braces give both variables a defined start value, so the last comparison also works
        // when neither item has the key.
        Value loaded{}, saved{};
        // Compares whether the key was found, and does not demand that it was. An item without the
        // property passes if its counterpart has none either, so bins and the second clip go
        // through the same checks.
        ULVO_CHECK(IPropertiesRef(inLoaded)->GetValue(key, loaded) == IPropertiesRef(inSaved)->GetValue(key, saved));
        // Exact equality, for float and double too, so 3.494f and 5001.7 must survive saving and
        // loading unchanged.
        ULVO_CHECK(loaded == saved);
    }

    // Keys and types mirror those that CreateAProjectToSerialize sets on its first clip. A
    // property added there is compared only once it has a line here, with the same spelling and
    // the same type.
    static void CheckSameProperties(const IProjectItemRef& inLoaded, const IProjectItemRef& inSaved)
    {
        CheckSameProperty<SInt16>(inLoaded, inSaved, "SInt16.prop");
        CheckSameProperty<UInt16>(inLoaded, inSaved, "UInt16.prop");
        CheckSameProperty<SInt32>(inLoaded, inSaved, "SInt32.prop");
        CheckSameProperty<UInt32>(inLoaded, inSaved, "UInt32.prop");
        CheckSameProperty<float>(inLoaded, inSaved, "Float32.prop");
        CheckSameProperty<double>(inLoaded, inSaved, "Float64.prop");
        CheckSameProperty<bool>(inLoaded, inSaved, "bool.prop");
        CheckSameProperty<UTF16String>(inLoaded, inSaved, "string.prop");
        CheckSameProperty<Guid>(inLoaded, inSaved, "guid.prop");
        CheckSameProperty<SInt64>(inLoaded, inSaved, "sint64");
        CheckSameProperty<UInt64>(inLoaded, inSaved, "uint64");
    }

    // Walks two trees in step. The two bins passed in are not compared themselves, only what they
    // contain, so the names and properties of the project roots stay out of it.
    static void CheckSameItems(const IProjectItemRef& inLoadedBin, const IProjectItemRef& inSavedBin)
    {
        ProjectItemList loaded, saved;
        IProjectItemContainerRef(inLoadedBin)->GetItems(loaded);
        IProjectItemContainerRef(inSavedBin)->GetItems(saved);
        // The loop below indexes both lists but counts only the saved one, so their sizes have to
        // agree first.
        ULVO_CHECK(loaded.size() == saved.size());
        for (std::size_t index = 0; index < saved.size(); ++index) {
            // Items are matched by position, so unlike ContainersEqual this demands that the order
            // survives saving.
            ULVO_CHECK(loaded[index]->GetType() == saved[index]->GetType());
            ULVO_CHECK(loaded[index]->GetName() == saved[index]->GetName());
            CheckSameProperties(loaded[index], saved[index]);
            // Goes down into bins only. The recursion ends at a bin that is empty, such as Bin C,
            // or that holds only clips.
            if (saved[index]->GetType() == kProjectItemType_Bin) CheckSameItems(loaded[index], saved[index]);
        }
    }

    static ICorvelRef GetCorvel()
    {
        // Must be qualified: inside the class the bare name finds this method, which would then
        // call itself without end.
        const ICorvelRef corvel = CV::GetCorvel();
        ULVO_CHECK(corvel != NULL);
        return corvel;
    }

    // The default name is for tests that don't look at it; those that save a project pass one of
    // their own.
    static IProjectRef CreateProject(const UTF16String& inName = u"ProjectTests Test Project")
    {
        // The settings go to CreateProject just as the class factory makes them.
        const IProjectSettingsRef settings(Ulvo::CreateClassInstanceRef(kProjectSettingsClassID));
        const IProjectRef project = GetCorvel()->CreateProject(inName, settings);
        ULVO_CHECK(project != NULL);
        return project;
    }

    static IProjectItemRef GetTheRoot(const IProjectRef& inProject)
    {
        // The root comes as a plain project item. Tests turn it into an IProjectItemContainerRef
        // to read it and into an IProjectItemContainerActionsRef to edit it.
        const IProjectItemRef root = inProject->GetRootProjectItem();
        ULVO_CHECK(root != NULL);
        return root;
    }

    // The new bin lies in no container until an action adds it, so callers can fill it before or
    // after it joins a project.
    static IProjectItemRef CreateBin(const UTF16String& inName)
    {
        const IProjectItemRef newBin = ProjectItemFactory::CreateBinProjectItem(inName);
        ULVO_CHECK(newBin != NULL);
        return newBin;
    }

    static IProjectItemRef CreateClipItem() // each with a media of its own
    {
        // The three objects build on one another, so the order is fixed: the media goes into the
        // master clip as a list of one, and the project item is made from that clip.
        const IMediaRef media =
            TestFactory::CreateTestMedia(u"fashion.avi", /*inWithVideo=*/true, /*inWithAudio=*/false);
        const IMasterClipRef masterClip =
            MasterClipFactory::CreateMasterClip({media}, qelmediatypes::kTimeDisplay_2997DropTimecode);
        ULVO_CHECK(masterClip != NULL);
        const IProjectItemRef clipItem = ProjectItemFactory::CreateClipProjectItem(masterClip);
        ULVO_CHECK(clipItem != NULL);
        return clipItem;
    }

    // Without an argument the selection is empty. Otherwise the items are added one by one, so the
    // same item listed twice would raise exItemAlreadyInSelection.
    static IProjectItemSelectionRef CreateItemSelection(std::initializer_list<IProjectItemRef> inItems = {})
    {
        const IProjectItemSelectionRef itemSelection(Ulvo::CreateClassInstanceRef(kProjectItemSelectionClassID));
        ULVO_CHECK(itemSelection != NULL);
        for (const IProjectItemRef& item : inItems) itemSelection->AddItem(item);
        return itemSelection;
    }

    static IProjectItemSelectionRef CreateSelectionWithFourClips()
    {
        // Four calls make four separate items. The same item four times would be refused by the
        // selection, however alike these clips are.
        const IProjectItemRef clip1 = CreateClipItem(), clip2 = CreateClipItem(), clip3 = CreateClipItem(),
                              clip4 = CreateClipItem();
        const IProjectItemSelectionRef itemSelection = CreateItemSelection({clip1, clip2, clip3, clip4});
        const IProjectItemContainerRef container(itemSelection);
        ULVO_CHECK(container != NULL);
        const ProjectItemList list = GetItems(container);
        // Four entries, and four different clips found among them, leave no room for one that is
        // missing, doubled or foreign.
        ULVO_CHECK(list.size() == 4);
        ULVO_CHECK(ListContainsItem(list, clip1));
        ULVO_CHECK(ListContainsItem(list, clip2));
        ULVO_CHECK(ListContainsItem(list, clip3));
        ULVO_CHECK(ListContainsItem(list, clip4));
        return itemSelection;
    }

    static IProjectRef CreateAProjectToSerialize(const UTF16String& inName) // with properties of every type
    {
        // Ends with this method. The edits stay in the project that is returned, but the caller
        // gets no means to undo them.
        const IExecutorRef executor(Executor::Create());
        const IProjectRef project = CreateProject(inName);
        const IProjectItemRef root = GetTheRoot(project);
        const IProjectItemRef binA = ProjectItemFactory::CreateBinProjectItem(u"Bin A");
        ULVO_CHECK(binA != NULL);
        const IProjectItemRef binB = ProjectItemFactory::CreateBinProjectItem(u"Bin B");
        ULVO_CHECK(binB != NULL);
        const IProjectItemRef binC = ProjectItemFactory::CreateBinProjectItem(u"Bin C");
        ULVO_CHECK(binC != NULL);
        const IProjectItemRef clipItem1 = CreateClipItem();
        ULVO_CHECK(clipItem1 != NULL);
        const IProjectItemRef clipItem2 = CreateClipItem();
        ULVO_CHECK(clipItem2 != NULL);

        // The first clip gets its properties in two ways: by actions through propertyActions, and
        // directly through clipProperties. The second clip gets none.
        const IPropertiesRef clipProperties(clipItem1);
        ULVO_CHECK(clipProperties != NULL);
        const IPropertyActionsRef propertyActions(clipItem1);
        ULVO_CHECK(propertyActions != NULL);
// Saves writing out the key's conversion each time. It relies on the locals propertyActions and,
// through EXECUTE, executor, and is undefined again after its last use. The first argument only
// names the reference that EXECUTE declares.
#define CV_SET_PROPERTY(action, key, value)                                                                            \
    EXECUTE(action, propertyActions->CreateSetValueAction(ImmutableString::CreateStatic(key), value))
        // The casts and literals fix the type a value is stored with: 3.494f is a float, 5001.7 a
        // double. They have to match the types that CheckSameProperties reads.
        CV_SET_PROPERTY(setSInt16Action, "SInt16.prop", SInt16(-14));
        CV_SET_PROPERTY(setUInt16Action, "UInt16.prop", UInt16(803));
        CV_SET_PROPERTY(setSInt32Action, "SInt32.prop", SInt32(-410));
        CV_SET_PROPERTY(setUInt32Action, "UInt32.prop", UInt32(6090000));
        CV_SET_PROPERTY(setFloat32Action, "Float32.prop", 3.494f);
        CV_SET_PROPERTY(setFloat64Action, "Float64.prop", 5001.7);
        CV_SET_PROPERTY(setBoolAction, "bool.prop", true);
        CV_SET_PROPERTY(setStringAction, "string.prop", Ulvo::MakeString("String"));
        // Any Guid would do as a value here; only its type and its return after loading matter.
        CV_SET_PROPERTY(setGuidAction, "guid.prop", kPropertyMapClassID);
#undef CV_SET_PROPERTY
        // Both numbers need more than 32 bits, where even an unsigned value ends at 4294967295, so
        // a save that cut them short would show. They are persistent because they have to come
        // back after loading; otherwise CheckSameProperty would find them on one side only.
        clipProperties->SetValue(ImmutableString::CreateStatic("sint64"), SInt64(-80000000000), /*inPersistent=*/true);
        clipProperties->SetValue(ImmutableString::CreateStatic("uint64"), UInt64(999999999999), /*inPersistent=*/true);

        // Bins A and B are filled while they are still outside the project, and reach the root
        // afterwards with their clips inside.
        EXECUTE(addClipItem1Action,
                IProjectItemContainerActionsRef(binA)->CreateAddItemsAction(CreateItemSelection({clipItem1})));
        EXECUTE(addclipItem2Action,
                IProjectItemContainerActionsRef(binB)->CreateAddItemsAction(CreateItemSelection({clipItem2})));
        // Bin C stays empty, so an empty bin is saved too. The tree is now the root with three
        // bins, and one clip each in Bin A and Bin B.
        EXECUTE(addBinsAction,
                IProjectItemContainerActionsRef(root)->CreateAddItemsAction(CreateItemSelection({binA, binB, binC})));
        return project;
    }

    static bool ContainerContainsItem(const IProjectItemContainerRef& inContainer, const IProjectItemRef& inItem)
    {
        // Fetches the list anew on each call, so a search for several items reads the container
        // several times.
        return ListContainsItem(GetItems(inContainer), inItem);
    }

    static bool ContainerContainsItemOnly(const IProjectItemContainerRef& inContainer, const IProjectItemRef& inItem)
    {
        const ProjectItemList list = GetItems(inContainer);
        // The count is a check and not part of the answer, so a wrong number of items is reported
        // apart from a wrong item. With one entry, front() is the whole content.
        ULVO_CHECK(list.size() == 1);
        return list.front() == inItem;
    }

    static bool SelectionContainsItemOnly(const IProjectItemSelectionRef& inSelection, const IProjectItemRef& inItem)
    {
        // A selection is a container as well, so it is read by the same code as a bin.
        const IProjectItemContainerRef container(inSelection);
        ULVO_CHECK(container != NULL);
        return ContainerContainsItemOnly(container, inItem);
    }

    // The order of the items does not count.
    static bool ContainersEqual(const IProjectItemContainerRef& inContainer1,
                                const IProjectItemContainerRef& inContainer2)
    {
        const ProjectItemList list1 = GetItems(inContainer1), list2 = GetItems(inContainer2);
        // A difference in size is reported by this check, ahead of the comparison of items. Two
        // empty containers are equal, as all_of is true for an empty list.
        ULVO_CHECK(list1.size() == list2.size());
        // One direction is enough: with equal sizes and no item listed twice, finding all of list1
        // in the other container leaves nothing over there.
        return std::all_of(list1.begin(), list1.end(),
                           [&](const IProjectItemRef& inItem) { return ContainerContainsItem(inContainer2, inItem); });
    }

    // Contains means equals here: an item in the bin that is not in the selection makes the answer
    // false or fails the check of the sizes.
    static bool BinContainsSelection(const IProjectItemContainerRef& inBin, const IProjectItemSelectionRef& inSelection)
    {
        const IProjectItemContainerRef selectionContainer(inSelection);
        ULVO_CHECK(selectionContainer != NULL);
        return ContainersEqual(inBin, selectionContainer);
    }
};

// Gives the suite a plain function to be called by, so a caller needs no sight of the class.
Ulvo::TestPtr CreateProjectTests() { return ProjectTests::CreateSuite(); }

}
