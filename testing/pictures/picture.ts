/**
 * A picture to be taken of a screen: what stands before the page opens, and how the page gets there.
 * Each area keeps its own in a file here that exports `pictures`, by name.
 */
import type { Page } from 'playwright-core';
import type { PracticeCouncil } from '../../practice/council/council.ts';
import type { ScreensOptions } from '../screens/screens.ts';

export type Picture = Omit<ScreensOptions, 'width' | 'height' | 'besides'> & {
  /** Puts the practice council into the state wanted. */
  council?(council: PracticeCouncil): void;
  /** From the page as it opens to what the picture shows. */
  goThere?(page: Page, council: PracticeCouncil): Promise<void>;
};
export type Pictures = Readonly<Record<string, Picture>>;
