/**
 * The kit: what every screen is built from, and how one is made.
 *
 * - **A controller** holds what the screen knows and does: a plain factory, `createX(parts)`, with
 *   `state()`, `subscribe()`, its actions and `end()`. Clocks, timers and calls are its parts, so that
 *   its rules are tested without a page. A component holds one with `useController` and reads it with
 *   `useStore`.
 * - **A component** is a function from that state to elements, in a file of its own name. It writes no
 *   buttons, colours or sizes of its own: it uses the pieces below, and the classes of its area's style
 *   sheet. Sentences stand in a module beside it. Effects are for the page's own things (the focus, a
 *   size, media), and survive being run twice.
 * - **What is not saved** is told to `useUnsavedWork`, and the foot's Back is a `BackAskingFirst`: then
 *   neither the rail, the browser nor an update takes it away without a question.
 * - **A style sheet** is imported by the component that needs it, in the layer of its area
 *   (`look/look.css` names them). Everything that scrolls ends in `MoreBelow`.
 * - **Nothing moves because something is said**: its room is kept, or it stands in the screen's foot.
 * - **A question** stands in the place of what led to it: an `AskFirstButton`, or a `Question` with buttons
 *   of the screen's own.
 * - **A failure** is shown beside what it is about: `FormMessage` with `messageOf(failure)`, or
 *   `CouldNotRead` in the place of what should be there. While something is read, `Status` says so.
 * - **A name or a title that people type** goes into a sentence, a label or a line as `isolated(name)`.
 * - **A picture** of it is described in testing/pictures/ for each state, taken at four sizes by
 *   `npm run pictures`, and held beside its neighbours before it is called done. The tests then try
 *   each state for axe, for the console and in the smallest window. "kit" shows the pieces below.
 */
export { AskFirstButton } from './buttons/AskFirstButton.tsx';
export { BackAskingFirst } from './buttons/BackAskingFirst.tsx';
export { Button } from './buttons/Button.tsx';
export { Fold } from './buttons/Fold.tsx';
export { OutsideLink } from './buttons/OutsideLink.tsx';
export { Question } from './buttons/Question.tsx';
export { ModalDialog } from './dialog/ModalDialog.tsx';
export { Choices } from './fields/Choices.tsx';
export { Form } from './fields/Form.tsx';
export { SelectField } from './fields/SelectField.tsx';
export { Switch } from './fields/Switch.tsx';
export { TextField } from './fields/TextField.tsx';
export { TickBox } from './fields/TickBox.tsx';
export { AppShell } from './frame/AppShell.tsx';
export { MoreBelow } from './frame/MoreBelow.tsx';
export { OnceInView } from './frame/OnceInView.tsx';
export { PageRail, type RailPage } from './frame/PageRail.tsx';
export { Reserved } from './frame/Reserved.tsx';
export { Screen, useScreenLook } from './frame/Screen.tsx';
export { isolated } from '../words/names.ts';
export { ReportThis } from './report/ReportThis.tsx';
export { createStore } from './state/store.ts';
export { useAction } from './state/useAction.ts';
export { useAsking, useFocusBack } from './state/useAsking.ts';
export { useController, useStore } from './state/useController.ts';
export { useNarrowScreen } from './state/useNarrowScreen.ts';
export { useReading, type Reading } from './state/useReading.ts';
export { settlingClass, useSettling, useSettlingAtFirst } from './state/useSettling.ts';
export { Tabs } from './tabs/Tabs.tsx';
export { CouldNotRead } from './telling/CouldNotRead.tsx';
export { Facts } from './telling/Facts.tsx';
export { Figures } from './telling/Figures.tsx';
export { FormMessage } from './telling/FormMessage.tsx';
export { Mark } from './telling/Mark.tsx';
export { Notice } from './telling/Notice.tsx';
export { OutcomeSaid } from './telling/OutcomeSaid.tsx';
export { Photo } from './telling/Photo.tsx';
export { Status } from './telling/Status.tsx';
export {
  useHoldTheUpdate,
  useKeptWhile,
  useUnsavedWork,
  useWorkUnsaved,
} from './updates/holdTheUpdate.ts';
