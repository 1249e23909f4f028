/** Measures how far the person scrolls. Scrolling by the page itself doesn't count. */

export type Scrolling = {
  isGoingOn(): boolean;
  sinceLastAsked(): { x: number; y: number };
};

const SCROLLING_KEYS = /^(Arrow|Page|Home|End|Tab| )/;
/** After a turn of the wheel or a swipe, the page scrolls on in steps closer together than this. */
const GOES_ON_WITHIN_MILLISECONDS = 200;

/** A press on a scrollbar looks like one on the area it scrolls. `canBeOne` rules out other presses. */
export function followScrolling(canBeOne: (target: EventTarget | null) => boolean): Scrolling {
  const positions = new WeakMap<Element, { x: number; y: number }>();
  let lastAt = -Infinity;
  let isHeld = false;
  let far = { x: 0, y: 0 };

  const isGoingOn = () => isHeld || performance.now() - lastAt < GOES_ON_WITHIN_MILLISECONDS;
  const goesOn = () => void (lastAt = performance.now());
  on('wheel', goesOn);
  on('touchmove', goesOn);
  on('keydown', ({ key }) => SCROLLING_KEYS.test(key) && goesOn());
  on('pointerdown', ({ target }) => void (isHeld = canBeOne(target)));
  on('pointermove', ({ buttons }) => void (isHeld &&= buttons !== 0));
  on('pointerup', () => void (isHeld = false));
  // A swipe has no pointerup. Its touchend is lost if what the finger was put on has gone meanwhile.
  on('pointercancel', () => void (isHeld = false));
  on('scroll', ({ target }) => {
    const scroller = target instanceof Element ? target : document.scrollingElement;
    if (scroller === null) return;
    const before = positions.get(scroller) ?? { x: 0, y: 0 };
    const now = { x: scroller.scrollLeft, y: scroller.scrollTop };
    positions.set(scroller, now);
    if (!isGoingOn()) return;
    goesOn();
    far = { x: far.x + now.x - before.x, y: far.y + now.y - before.y };
  });

  return {
    isGoingOn,
    sinceLastAsked() {
      const scrolled = far;
      far = { x: 0, y: 0 };
      return scrolled;
    },
  };
}

function on<Name extends keyof WindowEventMap>(
  name: Name,
  listener: (event: WindowEventMap[Name]) => void,
): void {
  window.addEventListener(name, listener, { capture: true, passive: true });
}
