/** Lets a person at the terminal play the computer around the application. */
import { createInterface } from 'node:readline';
import type { ChromiumRuntime, Deed, SeenFromOutside } from './chromiumRuntime.ts';

const DEEDS: Readonly<Record<string, Deed>> = {
  close: 'closeTheWindow',
  quit: 'quit',
  activate: 'activate',
  sleep: 'sleep',
  wake: 'wake',
  'log off': 'logOff',
};

/**
 * Gives a function that prints each open question once, however often it is called. A question that
 * nobody sees would hold up a Ctrl-C for ever.
 */
export function createQuestionTeller(): (open: SeenFromOutside['questions']) => void {
  let told: SeenFromOutside['questions'] = [];
  return (open) => {
    for (const { message, buttons } of open.filter((question) => !told.includes(question))) {
      console.log(`${message}\nType ${buttons.map((button) => `"${button}"`).join(' or ')}.`);
    }
    told = open;
  };
}

export function workFromTheTerminal(runtime: ChromiumRuntime): void {
  if (!process.stdin.isTTY) return;
  console.log(
    `Type "?" to see what the computer shows, or ${Object.keys(DEEDS).join(', ')}, or the text of any button.`,
  );
  createInterface(process.stdin).on('line', (line) => {
    const typed = line.trim();
    if (typed === '') return;
    try {
      if (typed === '?') console.dir(runtime.seen(), { depth: null });
      else work(runtime, typed);
    } catch (error) {
      console.log(String(error));
    }
  });
}

function work(runtime: ChromiumRuntime, typed: string): void {
  const deed = DEEDS[typed];
  if (deed) runtime.act({ do: deed });
  else if (runtime.seen().fileDialog) runtime.act({ choose: typed });
  else runtime.act({ press: typed });
}
