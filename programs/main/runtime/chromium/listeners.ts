/** The listeners of a few events, called in the order in which they were added. */
import { EventEmitter } from 'node:events';

type Events = Record<string, unknown[]>;

export type Listeners<All extends Events> = {
  on<Event extends keyof All & string>(
    event: Event,
    listener: (...details: All[Event]) => void,
  ): void;
  tell<Event extends keyof All & string>(event: Event, ...details: All[Event]): void;
};

export function createListeners<All extends Events>(): Listeners<All> {
  const events = new EventEmitter().setMaxListeners(0);
  return {
    on: (event, listener) => void events.on(event, listener as (...details: unknown[]) => void),
    tell: (event, ...details) => void events.emit(event, ...details),
  };
}

/** Tells listeners of something that they can prevent. True when one did. */
export function isPrevented(tell: (event: { preventDefault(): void }) => void): boolean {
  let isPrevented = false;
  tell({ preventDefault: () => void (isPrevented = true) });
  return isPrevented;
}
