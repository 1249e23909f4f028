/** Follows a player for drawings that change many times a second, outside React. */

const MOVES = ['timeupdate', 'seeked', 'seeking', 'loadedmetadata'] as const;
const STARTS_AND_STOPS = ['play', 'pause', 'ended'] as const;

/**
 * Draws the position in seconds: with each frame while the player plays, and whenever it was moved.
 */
export function followThePosition(
  player: HTMLMediaElement,
  draw: (seconds: number) => void,
): () => void {
  let frame = 0;
  const tell = () => draw(player.currentTime);
  const goOn = () => {
    cancelAnimationFrame(frame);
    tell();
    if (!player.paused) frame = requestAnimationFrame(goOn);
  };
  const stopListening = listen(player, [...MOVES, ...STARTS_AND_STOPS], goOn);
  goOn();
  return () => {
    cancelAnimationFrame(frame);
    stopListening();
  };
}

export function followWhetherItPlays(player: HTMLMediaElement, told: () => void): () => void {
  return listen(player, STARTS_AND_STOPS, told);
}

function listen(
  player: HTMLMediaElement,
  events: readonly string[],
  listener: () => void,
): () => void {
  for (const event of events) player.addEventListener(event, listener);
  return () => {
    for (const event of events) player.removeEventListener(event, listener);
  };
}
