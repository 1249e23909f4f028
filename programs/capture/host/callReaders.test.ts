import { expect, test } from 'vitest';
import {
  MESSAGE_ADDRESS_CANNOT_BE_USED,
  MESSAGE_NOT_A_BROADCAST,
  MESSAGE_NOT_CARRIED_ON,
  MESSAGE_NOWHERE_TO_SEND,
  readTheConnectRequest,
  readTheRequest,
  readTheResumeRequest,
} from './callReaders.ts';
import { credentialFrom, publishAddressFrom } from '../sending/publishTo.ts';

test.each([
  ['RTMPS://host/app/stream', ['host', 443, true, 'app', 'stream']],
  ['  rtmp://127.0.0.1/app/stream\n', ['127.0.0.1', 1935, false, 'app', 'stream']],
  ['rtmps://host:8443/live/a/b?c#d', ['host', 8443, true, 'live', 'a/b?c#d']],
  ['rtmps://host/app', null],
  ['rtmps://host/app/a stream', null],
  ['rtmps://user:word@host/app/stream', null],
  ['https://host/app/stream', null],
])('the publish address %j is taken apart', (text, expected) => {
  const address = publishAddressFrom(text);
  expect(address && Object.values(address)).toEqual(expected);
});

test('a user makes a credential, and a password alone makes none', () => {
  expect(credentialFrom('', 'word')).toBeNull();
  expect(credentialFrom('user', null)).toEqual({ user: 'user', password: '' });
});

const BROADCAST = {
  vorbelsAddress: 'https://vorbels.example',
  council: 'abc',
  meetingId: 12,
  meetingTitle: 'Planning',
  publishAddress: 'rtmps://host/app/abc',
  publishUser: 'user',
  publishPassword: 'word',
};

test('a broadcast to prepare is read', () => {
  expect(readTheRequest(BROADCAST)).toEqual({
    meeting: {
      vorbelsAddress: 'https://vorbels.example',
      council: 'abc',
      meetingId: 12,
      meetingTitle: 'Planning',
    },
    address: { host: 'host', port: 443, insideTls: true, application: 'app', streamName: 'abc' },
    credential: { user: 'user', password: 'word' },
  });
});

test.each([
  [{ council: 'Abc' }, MESSAGE_NOT_A_BROADCAST],
  [{ council: undefined }, MESSAGE_NOT_A_BROADCAST],
  [{ meetingId: 0 }, MESSAGE_NOT_A_BROADCAST],
  [{ meetingId: 1.5 }, MESSAGE_NOT_A_BROADCAST],
  [{ vorbelsAddress: 'ftp://vorbels.example' }, MESSAGE_NOT_A_BROADCAST],
  [{ vorbelsAddress: 'vorbels' }, MESSAGE_NOT_A_BROADCAST],
  [{ publishAddress: 'rtmps://host/app' }, MESSAGE_ADDRESS_CANNOT_BE_USED],
  [{ publishAddress: 'rtmps://host:0/app/abc' }, MESSAGE_ADDRESS_CANNOT_BE_USED],
  [{ publishAddress: 'rtmp://host/app/abc' }, MESSAGE_ADDRESS_CANNOT_BE_USED],
])('a broadcast with %j is refused', (change, refusal) => {
  expect(readTheRequest({ ...BROADCAST, ...change })).toMatchObject({ refusal });
});

test('a meeting carried on needs a recording, and then somewhere to be sent', () => {
  const id = 'abc-12-20261014T090507Z';
  expect(readTheResumeRequest(id, 'http://localhost:1')).toMatchObject({ recording: id });
  for (const [recording, address] of [
    [`../${id}`, 'http://localhost:1'],
    [id, 'file:///etc'],
  ]) {
    expect(readTheResumeRequest(recording, address)).toMatchObject({
      refusal: MESSAGE_NOT_CARRIED_ON,
    });
  }
  expect(readTheConnectRequest(null)).toMatchObject({ refusal: MESSAGE_NOWHERE_TO_SEND });
  expect(readTheConnectRequest(BROADCAST)).toMatchObject({ credential: { user: 'user' } });
});
