import { expect, test } from 'vitest';
import {
  bridgeArgument,
  dataFolderParent,
  deviceName,
  tokenFileName,
  vorbelsAddress,
} from './desktopFacts.ts';
import { LIVE_VORBELS_URL } from '../../../protocol/settings.ts';

test.each([
  ['Room 3', 'darwin', 'Room 3 (Mac)'],
  ['', 'win32', 'Windows'],
  [null, 'freebsd', 'freebsd'],
])('the computer %j on %s is called %j', (name, system, called) => {
  expect(deviceName(name, system)).toBe(called);
});

test.each([
  ['win32', 'C:\\Users\\a\\Local', 'C:\\Users\\a\\Local'],
  ['win32', '\\\\server\\a', '\\\\server\\a'],
  ['win32', 'C:Local', 'roaming'],
  ['win32', '', 'roaming'],
  ['win32', undefined, 'roaming'],
  ['darwin', '/local', 'roaming'],
])('on %s with LOCALAPPDATA %j, the data folder goes in %j', (system, local, parent) => {
  expect(dataFolderParent(system, local, 'roaming')).toBe(parent);
});

test.each([
  [true, 'http://127.0.0.1:8080', LIVE_VORBELS_URL],
  [false, '', LIVE_VORBELS_URL],
  [false, 'http://127.0.0.1:8080/api/', 'http://127.0.0.1:8080'],
  [false, 'https://vorbels.test:443', 'https://vorbels.test'],
])('installed %j and set to %j, the server is %s', (isInstalled, setting, address) => {
  expect(vorbelsAddress(isInstalled, setting)).toBe(address);
});

test('a development run aimed at what is no web address does not start', () => {
  expect(() => vorbelsAddress(false, 'ftp://vorbels.test')).toThrow('not ftp://vorbels.test');
  expect(() => vorbelsAddress(false, 'vorbels')).toThrow();
});

test.each([
  [LIVE_VORBELS_URL, 'session-token'],
  ['http://127.0.0.1:8080', 'session-token-http-127.0.0.1-8080'],
  ['http://[::1]:8080', 'session-token-http----1--8080'],
])('the sign-in to %s is kept in %s', (address, name) => {
  expect(tokenFileName(address)).toBe(name);
});

test('the facts travel to the bridge as one word', () => {
  const facts = { platform: null, device: 'Room 3 (Linux)', vorbelsUrl: 'a', storePackage: false };
  expect(bridgeArgument(facts)).toBe(
    '--ondraval-desktop=%7B%22platform%22%3Anull%2C%22device%22%3A%22Room%203%20(Linux)%22%2C%22vorbelsUrl%22%3A%22a%22%2C%22storePackage%22%3Afalse%7D',
  );
});
