/*
 * Opens the Statistics page on its chart or one of its tabs, or with the archive failing to
 * answer.
 */
import type { Page } from 'playwright-core';
import { picturesOf, type Pictures } from './picture.ts';

const statistics = picturesOf('Statistics');

const tab = (name: string) => (page: Page) => page.getByRole('tab', { name }).click();

export const pictures: Pictures = {
  statistics: statistics(async (page) => {
    const chart = page.locator('.chart__bars');
    const { width = 0 } = (await chart.boundingBox()) ?? {};
    // Points at six tenths of the chart's measured width: 300 for a chart 500 wide. Without a
    // bounding box the width counts as 0.
    await chart.hover({ position: { x: width * 0.6, y: 100 } });
  }),
  'statistics-not-read': statistics(
    undefined,
    ({ archive }) =>
      archive.script('GET /static/analytics/live/:council/:file', { answer: { status: 500 } }),
    ['The viewer statistics could not be read just now.', 'Try again'],
  ),
  'on-demand-reports': statistics(tab('On-demand reports')),
  'transcription-used': statistics(tab('Transcription used')),
  'uploaded-files': statistics(tab('Uploaded files')),
};
