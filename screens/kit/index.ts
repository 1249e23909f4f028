/**
 * The kit: the pieces that every screen is built from, and the rules for building one.
 *
 * - **A controller** holds what the screen knows and does. It is made by a plain function,
 *   `createX(parts)`, and has `state()`, `subscribe()`, its actions and `end()`. Clocks, timers and
 *   calls are among its parts, so that its rules are tested without a page. A component keeps one with
 *   `useController` and reads it with `useStore`.
 * - **A component** is a function from that state to elements, in a file of its own name. It has no
 *   buttons, colours or sizes of its own: it uses the pieces below, and the classes of its area's style
 *   sheet. Its sentences are in a module beside it. Effects are only for the page's own things (the
 *   focus, a size, media), and must work even when they run twice.
 * - **Unsaved work** is reported with `useUnsavedWork`, and the screen's Back button is a
 *   `BackAskingFirst`. People are then asked before a menu, the browser or an update takes it away.
 * - **A style sheet** is imported by the component that needs it, in the layer of its area
 *   (`look/look.css` lists the layers). Everything that scrolls has `MoreBelow` as its last child.
 * - **A message moves nothing**: its room is kept, or it stands at the screen's foot.
 * - **A control that has just come, moved or changed** takes no press for a moment. `presses/pressGuard.ts`
 *   sees to that, and a screen does nothing for it.
 * - **A question** takes the place of the button that led to it. Use an `AskFirstButton`, or a `Question`
 *   with the screen's own buttons.
 * - **A failure** is shown beside what it is about, with `FormMessage` and `messageOf(failure)`, or with
 *   `CouldNotRead` in the place of what could not be read. While something is read, `Status` says so.
 * - **A name or title that people typed** is shown as `isolated(name)`.
 * - **A picture** of each of the screen's states is described in testing/pictures/. `npm run pictures`
 *   takes it at four sizes, and it is compared with its neighbours before the screen is finished. The
 *   tests then check each state with axe, in the console and in the smallest window. The pictures called
 *   "kit" show the pieces below.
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
