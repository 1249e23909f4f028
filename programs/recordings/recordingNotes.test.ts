/*
 * Checks which texts are accepted as notes and what is filled in for odd or older ones. Nearly
 * every case starts from one full sample text, changes a single thing in it and reads the result,
 * so a refusal can be put down to that change. The first test shows that the unchanged sample is
 * itself accepted, which the others rely on.
 */
import { expect, test } from 'vitest';
import { notesFromJson, notesToJson, type NotesOfARecording } from './recordingNotes.ts';

/** The text of notes on a disk, with no object left empty. */
const TEXT =
  '{"version":2,"device":"computer","council":"abc","meetingId":1234,"meetingTitle":"Finance",' +
  '"sampleRate":48000,"state":"live","silenceBeforeMilliseconds":1500,"stopPressedAtClock":0,' +
  '"parts":[{"file":"part-1.aac","beganAtClock":1766300000500,"beganAtSinceBoot":3600000,' +
  '"bootedAtClock":1766296401000,"beganBy":{"process":"a","milliseconds":12.25},' +
  '"confirmed":true,"sentToWowza":false}],"lastRanAtClock":1766300005500,' +
  '"lastRanBootedAtClock":1766296401000,"powerEventsTakenIn":7,"gapFoundAtClock":null,' +
  '"toldOf":{"what":"sleep","atClock":1},"answerWanted":{"because":"slept","lostAtClock":1,' +
  '"backAtClock":2},"startedAtMs":1766299999000,"evidence":{"liveMilliseconds":1,' +
  '"linkLossesWhileLive":2,"framesNotSentWhileLive":3,"framesRecorded":4,"framesNotRecorded":5,' +
  '"partFailed":false,"timesVorbelsDroppedTheMeeting":6,"wentOnAir":true,' +
  '"timesNotReachingAfterOnAir":7,"wowzaAnsweredTheStop":true},"pausedAtClock":null,' +
  '"lastStartedAtMs":1766300002000,"adjournmentSound":true,"made":"broadcast"}';

type Json = Record<string, unknown>;

/** The notes read from the text once it is changed. */
function read(change: (notes: Json) => void): NotesOfARecording | null {
  // Parsed afresh on each call, because `change` alters the object in place and one case must not
  // leak into the next.
  const notes = JSON.parse(TEXT) as Json;
  change(notes);
  return notesFromJson(JSON.stringify(notes));
}

/**
 * Follows a dotted path such as "parts.0.beganBy" down to the record there; the empty path is the
 * notes themselves. Array indexes work as keys too.
 */
function within(notes: Json, path: string): Json {
  return path === '' ? notes : path.split('.').reduce((record, key) => record[key] as Json, notes);
}

test('notes are read back to the letter, and no text cut short is read', () => {
  const notes = notesFromJson(TEXT);
  // Equality to the letter also checks the order of the keys, and that no field of the sample is
  // absent from the list of keys written: such a field would be dropped silently.
  expect(notes && notesToJson(notes)).toBe(TEXT);
  for (let length = 0; length < TEXT.length; length += 1) {
    expect(notesFromJson(TEXT.slice(0, length))).toBeNull();
  }
});

test.each([
  ['', ['pausedAtClock', 'lastStartedAtMs', 'adjournmentSound', 'made']],
  ['parts.0', []],
  ['parts.0.beganBy', []],
  ['toldOf', []],
  ['answerWanted', []],
  // Evidence that is not whole counts as none, and the notes are read all the same.
  ['evidence', Object.keys((JSON.parse(TEXT) as { evidence: Json }).evidence)],
])('without any key of "%s" there are no notes, except %o', (path, mayBeMissing) => {
  for (const key of Object.keys(within(JSON.parse(TEXT) as Json, path))) {
    const notes = read((changed) => delete within(changed, path)[key]);
    // The key stands on both sides only so that a failure names it.
    expect([key, notes !== null]).toEqual([key, mayBeMissing.includes(key)]);
    // Taking a key out of the evidence turns all of it to null, while taking out `evidence`
    // itself, in the first row, refuses the notes.
    if (path === 'evidence') expect(notes?.evidence).toBeNull();
  }
});

// Null means that the notes are refused; an object lists the fields to be found in notes that are
// read. An unknown `made` counts as a broadcast, which is why meeting 0 with "up" is refused.
test.each([
  ['a later version', { version: 3 }, null],
  ['a version given as text', { version: '2' }, null],
  ["a tablet's notes", { device: 'tablet' }, null],
  ['a capital letter in the council', { council: 'Abc' }, null],
  ['a broadcast of no meeting', { meetingId: 0 }, null],
  ['a broadcast of no meeting, made by an odd word', { meetingId: 0, made: 'up' }, null],
  ['the room recorded alone', { meetingId: 0, made: 'recordedWithoutOndraval' }, {}],
  ['an import', { meetingId: 0, sampleRate: 0, made: 'imported' }, {}],
  ['no rate', { sampleRate: 0 }, null],
  ['a rate that no part can have', { sampleRate: 48_001 }, null],
  ['half a power event', { powerEventsTakenIn: 1.5 }, null],
  ['an odd pause', { pausedAtClock: 'now' }, { pausedAtClock: null }],
  ['an odd made word', { made: null }, { made: 'broadcast' }],
  ['an odd evidence', { evidence: 5 }, { evidence: null }],
  ['a key more', { later: true }, {}],
])('%s', (_, change, expected) => {
  const notes = read((json) => Object.assign(json, change));
  if (expected === null) expect(notes).toBeNull();
  else expect(notes).toMatchObject(expected);
});

test.each([
  ['part-2.aac', true],
  ['part-3.aac', false],
  ['Part-2.aac', false],
])('notes with %s as the second part are read: %s', (file, isRead) => {
  const notes = read((json) => {
    const parts = json['parts'] as Json[];
    // Only the name differs from the first part, and it must match the place in the list: the
    // second has to be part-2.aac, in small letters.
    parts.push({ ...parts[0], file });
  });
  expect(notes !== null).toBe(isRead);
});

test('notes from before the finishing job are read, and written as of now', () => {
  const notes = read((json) => {
    // Version 1 may lack the keys deleted here. Its `made` is ignored even when present, so
    // "imported" comes back as "broadcast".
    json['version'] = 1;
    json['made'] = 'imported';
    for (const key of ['startedAtMs', 'evidence']) delete json[key];
    delete within(json, 'parts.0')['sentToWowza'];
  });
  expect(notes).toMatchObject({
    parts: [{ sentToWowza: true }],
    startedAtMs: 0,
    evidence: null,
    made: 'broadcast',
    fromBeforeTheFinishingJob: true,
  });
  // Writing always gives version 2, so the second reading no longer marks the notes as old. The
  // values filled in the first time, such as `sentToWowza` true and `evidence` null, are now in
  // the text and must pass the stricter checks.
  expect(notesFromJson(notes ? notesToJson(notes) : '')).toEqual({
    ...notes,
    fromBeforeTheFinishingJob: false,
  });
});
