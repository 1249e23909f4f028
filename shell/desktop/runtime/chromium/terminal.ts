/** Lets a person at the terminal work the computer around the application. */
import { createInterface } from 'node:readline';
import type { ChromiumRuntime, Deed } from './chromiumRuntime.ts';

const DEEDS: Readonly<Record<string, Deed>> = {
  close: 'closeTheWindow',
  quit: 'quit',
  activate: 'activate',
  sleep: 'sleep',
  wake: 'wake',
  'log off': 'logOff',
};

export function workFromTheTerminal(runtime: ChromiumRuntime): void {
  if (!process.stdin.isTTY) return;
  console.log(
    `What the computer shows is told by "?". Type ${Object.keys(DEEDS).join(', ')}, or the text of any button.`,
  );
  createInterface(process.stdin).on('line', (line) => {
    const typed = line.trim();
    if (typed === '') return;
    try {
      if (typed === '?') console.log(runtime.seen());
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
