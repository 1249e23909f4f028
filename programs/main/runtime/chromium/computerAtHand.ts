/**
 * The computer around the application, played by a test or a person at the terminal: questions stay
 * open until somebody answers them, the tray has an icon to press, and the computer can be put to
 * sleep.
 */
import type {
  Dialogs,
  DesktopRuntime,
  FileFilter,
  KeepAwake,
  PowerMonitorEvents,
  QuestionBox,
  TrayMenuItem,
} from '../desktopRuntime.ts';
import type { WindowLooks } from './appWindow.ts';
import { createListeners } from './listeners.ts';

/** All that a person at the computer sees of the application outside its pages. */
export type Seen = {
  /** Null while there is none. */
  readonly window: WindowLooks | null;
  /** The open questions, the oldest first. An error is one of them, with the button "OK". */
  readonly questions: readonly QuestionBox[];
  readonly fileDialog: FileFilter | null;
  readonly tray: { readonly toolTip: string; readonly items: readonly string[] } | null;
  readonly notifications: readonly { readonly title: string; readonly body: string }[];
  readonly keptAwake: readonly KeepAwake[];
};

/** What the system says when it is asked. */
export type Condition = {
  readonly isOnBattery: boolean;
  readonly thermalState: string;
  readonly microphone: string;
  readonly canEncrypt: boolean;
  readonly proxy: string;
  readonly accessibilityFeatures: readonly string[];
};

export type Act =
  /** Presses a button of a question, or an item of the tray's menu, by its text. */
  | { readonly press: string }
  /** Chooses a file in the open file dialog; null cancels it. */
  | { readonly choose: string | null }
  | { readonly clickTheTray: true }
  | { readonly power: Exclude<keyof PowerMonitorEvents, 'suspend' | 'resume'>; of?: unknown }
  | { readonly condition: Partial<Condition> };

type Joined = Pick<
  DesktopRuntime,
  | 'dialogs'
  | 'power'
  | 'powerSaveBlocker'
  | 'microphone'
  | 'showATray'
  | 'notify'
  | 'accessibility'
  | 'resolveProxy'
>;

export type ComputerAtHand = Joined & {
  readonly seen: () => Omit<Seen, 'window'>;
  readonly condition: () => Condition;
  /** Fails when there is nothing to press, or no file to choose. */
  readonly act: (act: Act) => void;
  readonly tellOfThePower: (event: 'suspend' | 'resume') => void;
};

const NOTIFICATIONS_KEPT = 20;

/** `isAttended` is false when nobody is there to close an error. */
export function createComputerAtHand(isAttended: boolean, changed: () => void): ComputerAtHand {
  const power = createListeners<PowerMonitorEvents>();
  let condition: Condition = {
    isOnBattery: false,
    thermalState: 'nominal',
    microphone: 'granted',
    canEncrypt: true,
    proxy: 'DIRECT',
    accessibilityFeatures: [],
  };
  let questions: { question: QuestionBox; answer: (button: number) => void }[] = [];
  let fileDialog: { filter: FileFilter; answer: (path: string | null) => void } | null = null;
  let tray: { toolTip: string; items: readonly TrayMenuItem[]; click: () => void } | null = null;
  let notifications: Seen['notifications'] = [];
  const keptAwake = new Map<number, KeepAwake>();
  let lastRequest = 0;

  const ask: Dialogs['ask'] = (question) =>
    new Promise((answer) => {
      questions.push({ question, answer });
      changed();
    });

  function press(text: string): void {
    const open = questions.find(({ question }) => question.buttons.includes(text));
    const item = tray?.items.find(({ label }) => label === text);
    if (open) {
      questions = questions.filter((one) => one !== open);
      open.answer(open.question.buttons.indexOf(text));
    } else if (item) {
      item.press();
    } else {
      throw new Error(`There is no "${text}" to press`);
    }
  }

  function choose(path: string | null): void {
    if (!fileDialog) throw new Error('No file is asked for');
    fileDialog.answer(path);
    fileDialog = null;
  }

  return {
    seen: () => ({
      questions: questions.map(({ question }) => question),
      fileDialog: fileDialog?.filter ?? null,
      tray: tray && { toolTip: tray.toolTip, items: tray.items.map(({ label }) => label) },
      notifications,
      keptAwake: [...keptAwake.values()],
    }),
    condition: () => condition,
    tellOfThePower: (event) => power.tell(event),
    act(act) {
      if ('press' in act) press(act.press);
      if ('choose' in act) choose(act.choose);
      if ('clickTheTray' in act) tray?.click();
      if ('condition' in act) condition = { ...condition, ...act.condition };
      if ('power' in act) power.tell(act.power, ...([act.of] as never));
      changed();
    },

    dialogs: {
      ask,
      chooseAFile: (filter) =>
        new Promise((answer) => {
          fileDialog = { filter, answer };
          changed();
        }),
      async showAnError(message, detail) {
        console.error(`${message}\n${detail}`);
        if (isAttended) await ask({ message, detail, buttons: ['OK'], defaultButton: 0 }, null);
      },
    },
    power: {
      on: power.on,
      isOnBattery: () => condition.isOnBattery,
      thermalState: () => condition.thermalState,
    },
    powerSaveBlocker: {
      start(kind) {
        lastRequest += 1;
        keptAwake.set(lastRequest, kind);
        changed();
        return lastRequest;
      },
      stop(request) {
        keptAwake.delete(request);
        changed();
      },
    },
    microphone: {
      ask: async () => condition.microphone === 'granted',
      status: () => condition.microphone,
    },
    showATray() {
      const shown: NonNullable<typeof tray> = { toolTip: '', items: [], click() {} };
      tray = shown;
      return {
        onClick: (listener) => void (shown.click = listener),
        setToolTip(text) {
          shown.toolTip = text;
          changed();
        },
        setMenu(items) {
          shown.items = items;
          changed();
        },
        remove() {
          tray = null;
          changed();
        },
      };
    },
    notify(title, body) {
      notifications = [...notifications, { title, body }].slice(-NOTIFICATIONS_KEPT);
      changed();
    },
    accessibility: () => ({
      isOn: condition.accessibilityFeatures.length > 0,
      features: condition.accessibilityFeatures,
    }),
    resolveProxy: async () => condition.proxy,
  };
}
