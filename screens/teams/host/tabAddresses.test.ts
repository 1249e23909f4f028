/*
 * Checks that a page name opens a meeting only with a known tab and an id of one to ten digits
 * that doesn't start with 0.
 */
import { expect, test } from 'vitest';
import { meetingOfSubPage, meetingSubPageId } from './tabAddresses.ts';

test.each([
  [null, null],
  ['', null],
  ['meeting-0-publishing', null],
  ['meeting-01-edit', null],
  ['meeting-12345678901-edit', null],
  ['meeting-42-minutes', null],
  ['meeting-42-constructor', null],
  ['meeting-42-publishing', { meetingId: 42, tab: 'publishing' }],
  [meetingSubPageId({ meetingId: 7, tab: 'edit' }), { meetingId: 7, tab: 'edit' }],
])('the page %s opens %o', (subPageId, opens) => {
  expect(meetingOfSubPage(subPageId)).toEqual(opens);
});
