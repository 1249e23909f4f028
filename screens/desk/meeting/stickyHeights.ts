/**
 * Measures the player and the tabs, which stay at the top of a meeting's page, so that nothing is
 * scrolled to a place behind them. Their height changes with the recording, the window and the
 * tabs' words.
 */
const PLAYER_HEIGHT = '--player-height';
const STUCK_HEIGHT = '--stuck-height';

/** To be used as the `ref` of the element around the player and the tabs. */
export function watchThePlayerAndTabs(page: HTMLElement | null): (() => void) | undefined {
  if (page === null) return undefined;
  const { style } = document.documentElement;
  const sizes = new ResizeObserver(measure);
  const stuck = () => {
    const player = page.querySelector<HTMLElement>(':scope > .player');
    const tabs = page.querySelector<HTMLElement>(':scope > .tabs > .tab-list');
    return player && tabs ? [player, tabs] : [];
  };

  function measure(): void {
    const [player = 0, tabs = 0] = stuck().map(({ offsetHeight }) => offsetHeight);
    style.setProperty(PLAYER_HEIGHT, `${player}px`);
    style.setProperty(STUCK_HEIGHT, `${player + tabs}px`);
  }

  function watchTheirSizes(): void {
    sizes.disconnect();
    for (const element of stuck()) sizes.observe(element);
    measure();
  }

  const children = new MutationObserver(watchTheirSizes);
  children.observe(page, { childList: true });
  watchTheirSizes();
  return () => {
    children.disconnect();
    sizes.disconnect();
    for (const property of [PLAYER_HEIGHT, STUCK_HEIGHT]) style.removeProperty(property);
  };
}
