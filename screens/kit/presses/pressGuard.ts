/**
 * Keeps a press from landing on a control that has only just come under the hand. A control that
 * comes, moves or changes its meaning takes no mouse or touch for a moment, whatever the cause.
 * Controls that stood still take presses, and so do those that the person scrolled to. Keys press
 * what has the focus, and screen readers what they name, wherever it stands.
 *
 * Only controls in view are looked at, so that a page with thousands costs no more than another.
 */
import { every, realTimers } from '../../../tools/timers.ts';
import { followScrolling } from './scrolling.ts';
import './pressGuard.css';

const CONTROLS = 'a[href], button, label, [role="option"], [role="tab"]';
/** The browser reports when a list comes into view. Reports of each control in it would slow down scrolling. */
const LISTS = 'ul, ol, [role="listbox"]';
/** These cover the page. When they close, the controls behind them are new under the hand. */
const IN_FRONT = '[role="dialog"], [role="listbox"]';
/** Marks a control that takes no press yet. */
const NOT_YET = 'data-not-yet';
/** Besides the text, these attributes say what a press would do, such as open a list or close it. */
const MEANT_BY = ['aria-label', 'aria-current', 'aria-expanded', 'data-pending'];

const MOMENT_MILLISECONDS = 400;
/** Images, fonts and styles can move controls, and no event reports it. So their places are compared. */
const LOOKS_EVERY_MILLISECONDS = 100;
/** A control that never stops moving takes presses after this time, or it could never be pressed. */
const NEVER_LONGER_THAN_MILLISECONDS = 2000;
/** Less than the gap between two controls, so the hand is still on the same one. */
const NUDGE_PIXELS = 8;

type Seen = {
  meaning: string;
  /** Null while the control can't be seen. */
  place: DOMRect | null;
  /** When the control last came, moved or changed, and since when it has not stood still. */
  restlessAt: number;
  restlessSince: number;
  /** When the control takes presses again. */
  freeAt: number;
};

export function guardPresses(): void {
  const controls = new Map<Element, Seen>();
  /** Lists, and the controls that are in none. */
  const inView = new Set<Element>();
  /** When each control last changed, also if it was out of view. */
  const changedAt = new WeakMap<Element, number>();
  let lastArrivalAt = -Infinity;
  let isPressRefused = false;
  /** The control that is held down now. */
  let pressed: Element | null = null;
  const scrolling = followScrolling((target) => controlAt(target) === null);

  /** If the guard fails, it stops for good and reports the fault, so that presses still go through. */
  function guarded<Given extends unknown[]>(work: (...given: Given) => void) {
    return (...given: Given): void => {
      if (guarding.signal.aborted) return;
      try {
        work(...given);
      } catch (error) {
        standAside();
        throw error;
      }
    };
  }
  const guarding = new AbortController();
  function standAside(): void {
    guarding.abort();
    arrivals.disconnect();
    changes.disconnect();
    stopLooking();
    for (const control of document.querySelectorAll(`[${NOT_YET}]`))
      control.removeAttribute(NOT_YET);
  }

  const arrivals = new IntersectionObserver(
    guarded((entries: IntersectionObserverEntry[]) => {
      for (const { target, isIntersecting } of entries) {
        if (isIntersecting) inView.add(target);
        else inView.delete(target);
        if (!target.isConnected) arrivals.unobserve(target);
      }
      look();
    }),
  );
  const changes = new MutationObserver(
    guarded((records: MutationRecord[]) => {
      for (const { addedNodes } of records) {
        for (const added of addedNodes) if (added instanceof Element) follow(added);
      }
      // All that says what a control means is in it, so a change elsewhere can't change that.
      for (const control of new Set(records.flatMap(({ target }) => controlsAround(target)))) {
        changedAt.set(control, performance.now());
        const seen = controls.get(control);
        if (!seen) continue;
        const meaning = meaningOf(control);
        if (meaning !== seen.meaning) takeNoPress(control, seen, 'changed');
        seen.meaning = meaning;
      }
    }),
  );

  function follow(added: Element): void {
    const controlsAdded = [...added.querySelectorAll(CONTROLS)];
    if (added.matches(CONTROLS)) controlsAdded.push(added);
    for (const control of controlsAdded) arrivals.observe(listAround(control));
    if (controlsAdded.length > 0) lastArrivalAt = performance.now();
  }

  function look(): void {
    const scrolled = scrolling.sinceLastAsked();
    const hasScrolled = scrolling.isGoingOn() || scrolled.x !== 0 || scrolled.y !== 0;
    const now = new Set([...inView].flatMap(controlsIn));
    for (const control of now) {
      if (controls.has(control)) continue;
      controls.set(control, firstSeen(control));
    }
    const uncovered: DOMRect[] = [];
    for (const [control, seen] of controls) {
      const before = seen.place;
      const place = placeOf(control);
      const hasCome = place !== null && before === null && !hasScrolled;
      if (hasCome || (place && before && hasMoved(before, place, scrolled))) {
        takeNoPress(control, seen, 'moved');
        seen.place = place;
      } else if (place === null || before === null || hasScrolled) {
        seen.place = place;
      }
      if (before && !place && !isShown(control) && control.closest(IN_FRONT))
        uncovered.push(before);
      if (!now.has(control)) {
        controls.delete(control);
        control.removeAttribute(NOT_YET);
      }
    }
    for (const [control, seen] of controls) {
      const { place } = seen;
      if (place && uncovered.some((gone) => overlap(gone, place))) {
        takeNoPress(control, seen, 'moved');
      }
      if (seen.freeAt <= performance.now()) control.removeAttribute(NOT_YET);
    }
  }

  function takeNoPress(control: Element, seen: Seen, why: 'changed' | 'moved'): void {
    // The hand is already on this control, and its press was meant for it.
    if (why === 'moved' && control === pressed) return;
    const now = performance.now();
    if (now - seen.restlessAt > MOMENT_MILLISECONDS) seen.restlessSince = now;
    seen.restlessAt = now;
    seen.freeAt = Math.min(
      now + MOMENT_MILLISECONDS,
      seen.restlessSince + NEVER_LONGER_THAN_MILLISECONDS,
    );
    if (seen.freeAt > now) control.setAttribute(NOT_YET, '');
  }

  /** Looks again at each press, which can come before the next regular look. */
  function check(press: PointerEvent): void {
    isPressRefused = false;
    pressed = null;
    const control = controlAt(press.target);
    if (control === null || isByName(press)) return;
    const list = listAround(control);
    arrivals.observe(list);
    inView.add(list);
    // A window that draws no frames reports no arrivals, so an unknown control may be an old one.
    if (!controls.has(control) && performance.now() - lastArrivalAt > MOMENT_MILLISECONDS) {
      controls.set(control, { ...firstSeen(control), place: placeOf(control) });
    }
    look();
    isPressRefused = control.hasAttribute(NOT_YET);
    if (isPressRefused) refuse(press);
    else pressed = control;
  }

  follow(document.documentElement);
  changes.observe(document, {
    childList: true,
    characterData: true,
    subtree: true,
    attributeFilter: MEANT_BY,
  });
  const stopLooking = every(realTimers, LOOKS_EVERY_MILLISECONDS, guarded(look));
  const first = { capture: true, signal: guarding.signal };
  window.addEventListener('pointerdown', guarded(check), first);
  for (const end of ['pointerup', 'pointercancel']) {
    window.addEventListener(end, () => void (pressed = null), first);
  }
  // The browser sends a click even after a refused press. A key's click has a detail of 0.
  window.addEventListener(
    'click',
    (click) => {
      if (isPressRefused && click.detail > 0) refuse(click);
    },
    first,
  );
  // The first Enter can show what a colleague changed, and a second must not save over that. A
  // button that has only come or moved says the same as before, so Enter still presses it.
  window.addEventListener(
    'submit',
    (sent) => {
      const changed = (sent.submitter && changedAt.get(sent.submitter)) ?? -Infinity;
      if (performance.now() - changed < MOMENT_MILLISECONDS) refuse(sent);
    },
    first,
  );
}

function refuse(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

/**
 * True for a press by a screen reader or by voice. The browser makes it look like a mouse's, but a
 * real mouse always has a pressure.
 */
function isByName({ pointerType, pressure }: PointerEvent): boolean {
  return pointerType === 'mouse' && pressure === 0;
}

function firstSeen(control: Element): Seen {
  const never = -Infinity;
  const meaning = meaningOf(control);
  return { meaning, place: null, restlessAt: never, restlessSince: never, freeAt: never };
}

function controlAt(target: EventTarget | null): Element | null {
  return target instanceof Element ? target.closest(CONTROLS) : null;
}

/** A control can stand in another, as in a label. */
function controlsAround(node: Node | null): Element[] {
  const control = controlAt(node instanceof Element ? node : (node?.parentElement ?? null));
  return control ? [control, ...controlsAround(control.parentElement)] : [];
}

/** Numbers are left out: a running time or count doesn't change what a press does. */
function meaningOf(control: Element): string {
  return [control.textContent, ...MEANT_BY.map((name) => control.getAttribute(name))]
    .join('\n')
    .replace(/\d+/g, '0');
}

function listAround(control: Element): Element {
  return control.closest(LISTS) ?? control;
}

function controlsIn(listOrControl: Element): Element[] {
  return listOrControl.matches(CONTROLS)
    ? [listOrControl]
    : [...listOrControl.querySelectorAll(CONTROLS)];
}

function isShown(control: Element): boolean {
  return control.checkVisibility({ visibilityProperty: true, checkVisibilityCSS: true });
}

/** Null also for a control outside the window. It comes when it enters, unless the person scrolls. */
function placeOf(control: Element): DOMRect | null {
  if (!isShown(control)) return null;
  const place = control.getBoundingClientRect();
  return overlap(place, new DOMRect(0, 0, innerWidth, innerHeight)) ? place : null;
}

/** True for a control that moved further than scrolling explains. Sticky ones scroll only part of the way. */
function hasMoved(before: DOMRect, now: DOMRect, scrolled: { x: number; y: number }): boolean {
  return (
    isFar(now.left - before.left, scrolled.x) ||
    isFar(now.right - before.right, scrolled.x) ||
    isFar(now.top - before.top, scrolled.y) ||
    isFar(now.bottom - before.bottom, scrolled.y)
  );
}

function isFar(moved: number, scrolled: number): boolean {
  return (
    moved < Math.min(-scrolled, 0) - NUDGE_PIXELS || moved > Math.max(-scrolled, 0) + NUDGE_PIXELS
  );
}

function overlap(one: DOMRect, other: DOMRect): boolean {
  return (
    one.left < other.right &&
    other.left < one.right &&
    one.top < other.bottom &&
    other.top < one.bottom
  );
}
