/**
 * A picture to be taken of a screen: what stands before the page opens, and how the page gets there.
 * Each area keeps its own in a file here that exports `pictures`, by name.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import type { PracticeCouncil } from '../../practice/council/council.ts';
import { type Lane, createLane } from '../screens/lane.ts';
import type { ScreensOptions } from '../screens/screens.ts';
import { whenSettled } from '../screens/whenSettled.ts';

export type Picture = Omit<ScreensOptions, 'width' | 'height' | 'besides'> & {
  /**
   * A folder in tests/screens/ with a page of its own, shown in place of the application: for a
   * part alone.
   */
  page?: string;
  /** Puts the practice council into the state wanted. */
  council?(council: PracticeCouncil): void;
  /** Leads from the page as it opens to what the picture shows. */
  goThere?(page: Page, council: PracticeCouncil): Promise<void>;
  /**
   * What this state asks for or must tell: the names of its buttons, or its sentences. They are in view
   * without scrolling as the window opens, and there at 200 % zoom.
   */
  inView?: readonly string[];
  /** True if a low window has all of that in view too: a small laptop's browser, a phone on its side. */
  isForLowWindows?: boolean;
};
const OWN_PAGES = join(import.meta.dirname, '..', '..', 'tests', 'screens');

export type Pictures = Readonly<Record<string, Picture>>;

export type NamedPicture = readonly [name: string, picture: Picture];

export async function allPictures(): Promise<NamedPicture[]> {
  const files = readdirSync(import.meta.dirname).filter((file) => file.endsWith('.ts'));
  const all = await Promise.all(files.map((file) => import(join(import.meta.dirname, file))));
  return all.flatMap(({ pictures = {} }: { pictures?: Pictures }) => Object.entries(pictures));
}

/** Makes pictures of a page of the rail, opened by an Admin. The council is prepared anew for each size. */
export function picturesOf(pageOfTheRail: string) {
  return (
    goOn: (page: Page, council: PracticeCouncil) => Promise<void> = async () => {},
    prepare: (council: PracticeCouncil) => void = () => {},
    inView?: Picture['inView'],
  ): Picture => ({
    signedInAs: 1,
    desktop: {},
    ...(inView && { inView }),
    async goThere(page, council) {
      prepare(council);
      await press(page, pageOfTheRail);
      await whenSettled(page);
      await goOn(page, council);
    },
  });
}

export function press(page: Page, name: string): Promise<void> {
  return page.getByRole('button', { name, exact: true }).click();
}

/** Holds the countdown at its first second: on a busy computer it would end before it is looked at. */
export async function openACountdown(page: Page, name: string): Promise<void> {
  await page.evaluate(`{
    const after = setTimeout;
    window.setTimeout = (work, time, ...given) => after(work, time === 1000 ? 600_000 : time, ...given);
  }`);
  await press(page, name);
}

/** A lane takes one picture after another, all of the same page. */
export function createLaneFor({ page }: Picture): Promise<Lane> {
  return createLane({ ...(page && { page: join(OWN_PAGES, page) }), forDevelopment: true });
}
