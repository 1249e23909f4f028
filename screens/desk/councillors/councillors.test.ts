import { setImmediate as settle } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import {
  areKeyTermsChanged,
  type CouncillorsParts,
  createCouncillors,
  isRosterChanged,
  type Roster,
} from './councillors.ts';
import { refreshOutcomeText } from './councillorsWords.ts';
import { whatIsWrongWithAKeyTerm } from './keyTerms.ts';
import { type Councillor, photoMayBeChanged } from './roster.ts';

const OWEN: Councillor = {
  id: '7',
  name: 'Owen Marsh',
  role: null,
  party: null,
  ward: null,
  photo: null,
  fromModernGov: false,
};
const UNCHANGED = {
  councillors: 48,
  added: 0,
  changed: 0,
  relisted: 0,
  unlisted: 0,
  photosCopied: 0,
  photosFailed: 0,
};

async function openCouncillors() {
  const vorbels = {
    readTheRoster: vi.fn(async () => [OWEN]),
    saveOwnCouncillors: vi.fn<CouncillorsParts['vorbels']['saveOwnCouncillors']>(async () => {}),
    refreshFromModernGov: vi.fn(async () => UNCHANGED),
    savePhoto: vi.fn(async () => {}),
    readKeyTerms: vi.fn(async () => [{ term: 'Osei', on: false }]),
    saveKeyTerms: vi.fn<CouncillorsParts['vorbels']['saveKeyTerms']>(async () => {}),
  };
  const checkSession = vi.fn();
  const controller = createCouncillors({
    vorbels,
    photoAsJpeg: async () => 'a photo',
    checkSession,
  });
  await settle();
  return { vorbels, checkSession, controller };
}

const loaded = <Value>(state: { read: string; value?: Value }) => state.value as Value;

test('a text that is changed back leaves nothing to save, and the list is read again before a change is over', async () => {
  const { vorbels, controller } = await openCouncillors();
  const [row] = loaded(controller.state().roster).own;
  if (!row) throw new Error('no row');
  controller.editOwn([{ ...row, role: 'Clerk' }]);
  expect(isRosterChanged(loaded(controller.state().roster))).toBe(true);
  controller.editOwn([{ ...row }]);
  expect(isRosterChanged(loaded(controller.state().roster))).toBe(false);

  controller.addKeyTerm('Quayside');
  expect(areKeyTermsChanged(loaded(controller.state().keyTerms))).toBe(true);
  const answer = Promise.withResolvers<{ term: string; on: boolean }[]>();
  vorbels.readKeyTerms
    .mockResolvedValueOnce([{ term: 'Osei', on: false }])
    .mockReturnValueOnce(answer.promise);
  controller.saveKeyTerms();
  controller.refresh();
  await settle();
  expect(vorbels.refreshFromModernGov).not.toHaveBeenCalled();
  expect(controller.state()).toMatchObject({
    working: 'keyTerms',
    outcome: { text: 'The key terms are saved.', isRefusal: false },
  });
  answer.resolve([]);
  await settle();
  expect(controller.state().working).toBeNull();
});

test('key terms that two people add are both kept, and a switched one stays switched', async () => {
  const { vorbels, controller } = await openCouncillors();
  controller.addKeyTerm('Quayside');
  vorbels.readKeyTerms.mockResolvedValue([
    { term: 'Osei', on: true },
    { term: 'Ferncombe', on: true },
  ]);
  controller.saveKeyTerms();
  await settle();
  const terms = ['Osei', 'Ferncombe', 'Quayside'].map((term) => ({ term, on: true }));
  expect(vorbels.saveKeyTerms.mock.lastCall).toEqual([terms]);
});

test('when an older list has the same key term twice, one of the two can be removed', async () => {
  const { vorbels, controller } = await openCouncillors();
  const listed = [
    { term: 'Osei', on: true },
    { term: 'Quay', on: true },
    { term: 'Osei', on: true },
  ];
  vorbels.readKeyTerms.mockResolvedValue(listed);
  controller.readTheKeyTerms();
  await settle();
  const [, , second] = loaded(controller.state().keyTerms).edited;
  if (second) controller.removeKeyTerm(second);
  controller.saveKeyTerms();
  await settle();
  expect(vorbels.saveKeyTerms.mock.calls.map(([terms]) => terms)).toEqual([listed.slice(0, 2)]);
});

test("a colleague's key term that differs only in its spelling stops the save once, and not after it was shown", async () => {
  const { vorbels, controller } = await openCouncillors();
  for (const term of ['wharf road', 'Quayside']) controller.addKeyTerm(term);
  vorbels.readKeyTerms.mockResolvedValue([
    { term: 'Osei', on: false },
    { term: 'Wharf Road', on: true },
  ]);
  controller.saveKeyTerms();
  await settle();
  expect(controller.state().outcome).toMatchObject({
    text: expect.stringContaining('Wharf Road is in the list now.'),
    isRefusal: true,
  });
  expect(vorbels.saveKeyTerms).not.toHaveBeenCalled();
  controller.saveKeyTerms();
  await settle();
  expect(vorbels.saveKeyTerms.mock.lastCall?.[0].map(({ term }) => term)).toEqual([
    'Osei',
    'wharf road',
    'Quayside',
  ]);
});

test("the council's own people are added once, and a colleague's change of one is shown first", async () => {
  const { vorbels, controller } = await openCouncillors();
  const own = () => loaded<Roster>(controller.state().roster).own;
  const [row] = own();
  if (!row) throw new Error('no row');
  const helen: Councillor = { ...OWEN, id: '8', name: 'Helen Carrow' };
  controller.editOwn([
    { ...row, role: 'Clerk' },
    { key: 'new-1', id: null, name: 'Helen Carrow', role: '' },
  ]);
  // The answer to the last save was lost, and then a colleague changed the list.
  const rhys: Councillor = { ...OWEN, id: '9', name: 'Rhys Marsh' };
  vorbels.readTheRoster.mockResolvedValue([{ ...OWEN, role: 'Chair' }, helen, rhys]);
  controller.saveOwn();
  await settle();
  expect(vorbels.saveOwnCouncillors).not.toHaveBeenCalled();
  expect(controller.state().outcome?.text).toMatch(/yet\. Owen Marsh is now “Owen Marsh, Chair”\./);
  const names = () => own().map(({ id, name, role }) => [id, name, role]);
  const together = [
    ['7', 'Owen Marsh', 'Clerk'],
    ['8', 'Helen Carrow', ''],
    ['9', 'Rhys Marsh', ''],
  ];
  expect(names()).toEqual(together);
  controller.saveOwn();
  await settle();
  expect(vorbels.saveOwnCouncillors.mock.lastCall?.[0].map(({ id }) => id)).toEqual([
    '7',
    '8',
    '9',
  ]);
});

test.each([
  [new VorbelsError(503, 'Their system is down.'), 'Their system is down.', 0],
  [new VorbelsError(426, 'Too old.'), 'Too old.', 0],
  [
    new VorbelsError(403, 'Not Authorised', { message: 'Not Authorised' }),
    'Ondraval did not accept the change, so it is not saved. Try again.',
    1,
  ],
])('a refresh that fails with %o', async (failure, text, sessionChecks) => {
  const { vorbels, checkSession, controller } = await openCouncillors();
  vorbels.refreshFromModernGov.mockRejectedValueOnce(failure);
  controller.refresh();
  await settle();
  expect(controller.state()).toMatchObject({ working: null, outcome: { text, isRefusal: true } });
  expect(vorbels.readTheRoster).toHaveBeenCalledTimes(2);
  expect(checkSession).toHaveBeenCalledTimes(sessionChecks);
});

test.each([
  ['', 0, 'Type a word or name first.'],
  ['x'.repeat(81), 0, 'A key term can have at most 80 characters.'],
  ['TERM 5', 100, 'TERM 5 is in the list already.'],
  ['Osei', 100, 'There can be at most 100 key terms. Remove one first.'],
  ['x'.repeat(80), 99, null],
])('the key term "%s" beside %i others', (term, others, problem) => {
  const listed = Array.from({ length: others }, (_, at) => ({ term: `term ${at}`, on: true }));
  expect(whatIsWrongWithAKeyTerm(term, listed)).toBe(problem);
});

test('what a refresh brought, and whose photo the council may change', () => {
  const refreshed = 'The councillors are refreshed from ModernGov: 48 listed';
  expect(refreshOutcomeText({ ...UNCHANGED, added: 2, unlisted: 1 })).toBe(
    `${refreshed}, 2 added, 1 no longer listed.`,
  );
  expect(refreshOutcomeText({ ...UNCHANGED, photosFailed: 2 })).toBe(
    `${refreshed}, nothing changed. 2 photos could not be copied; each keeps the photo it had. Try again later.`,
  );
  const mayBeChanged = ['7.jpg', 'added-170-0123456789abcdef.jpg'].map((name) =>
    photoMayBeChanged({
      ...OWEN,
      fromModernGov: true,
      photo: `https://archive.invalid/static-assets/roster/ferncombe/${name}`,
    }),
  );
  expect(mayBeChanged).toEqual([false, true]);
});
