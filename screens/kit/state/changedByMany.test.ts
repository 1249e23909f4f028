import { expect, test, vi } from 'vitest';
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';
import { saveAmongMany } from './changedByMany.ts';

type Fields = Record<string, string>;

const LOST = new VorbelsError(null, 'Ondraval cannot be reached.');
const SEEN = { title: 'Planning', venue: 'Town hall' };

/** A server whose data others may have changed before this person saves. */
function startServer(holds: Fields) {
  const server = { holds, answers: () => Promise.resolve() };
  const send = vi.fn((whole: ReadonlyMap<string, string>) => {
    server.holds = Object.fromEntries(whole);
    return server.answers();
  });
  const save = async (wanted: Fields, seen: Fields = SEEN) => {
    const { now, changedByBoth } = await saveAmongMany({
      seen: new Map(Object.entries(seen)),
      wanted: new Map(Object.entries(wanted)),
      read: () => Promise.resolve(new Map(Object.entries(server.holds))),
      send,
    });
    return { now: Object.fromEntries(now), changedByBoth };
  };
  return { server, send, save };
}

test.each<[string, Fields, Fields, Fields, string[], number]>([
  [
    'what this person left alone is sent as it is now',
    { ...SEEN, title: 'Planning committee' },
    { ...SEEN, venue: 'Guildhall' },
    { title: 'Planning committee', venue: 'Guildhall' },
    [],
    1,
  ],
  [
    'what both changed is not sent',
    { ...SEEN, venue: 'Library' },
    { ...SEEN, venue: 'Guildhall' },
    { ...SEEN, venue: 'Guildhall' },
    ['venue'],
    0,
  ],
  [
    'what both changed alike is saved',
    { title: 'Forum' },
    { title: 'Forum' },
    { title: 'Forum' },
    [],
    0,
  ],
  [
    'one person adds what the other removes',
    { ...SEEN, chair: 'Amara' },
    { title: 'Planning' },
    { title: 'Planning', chair: 'Amara' },
    [],
    1,
  ],
  [
    'one person removes what the other changes',
    { title: 'Planning' },
    { ...SEEN, venue: 'Guildhall' },
    { ...SEEN, venue: 'Guildhall' },
    ['venue'],
    0,
  ],
])('%s', async (_name, wanted, holds, now, changedByBoth, sent) => {
  const { server, send, save } = startServer(holds);
  expect(await save(wanted)).toEqual({ now, changedByBoth });
  expect([server.holds, send.mock.calls.length]).toEqual([now, sent]);
});

test('a save whose answer was lost is not made twice, and has failed only where it was not made', async () => {
  const { server, send, save } = startServer(SEEN);
  const wanted = { ...SEEN, venue: 'Library' };
  server.answers = () => Promise.reject(LOST);
  expect((await save(wanted)).now).toEqual(wanted);
  await save(wanted);
  expect(send).toHaveBeenCalledTimes(1);

  server.answers = () => {
    server.holds = SEEN;
    return Promise.reject(LOST);
  };
  server.holds = SEEN;
  await expect(save(wanted)).rejects.toThrow(LOST);
});
