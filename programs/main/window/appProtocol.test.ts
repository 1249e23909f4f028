import { expect, test } from 'vitest';
import { appFileFor, contentSecurityPolicy, isAppAddress, screensMayHave } from './appProtocol.ts';

test.each([
  ['app://ondraval/', '/screens/index.html'],
  ['app://ondraval/index.html?council=zevoda#meetings', '/screens/index.html'],
  ['app://ondraval/parts/a%20b.js', '/screens/parts/a b.js'],
  ['app://ondraval/parts/../index.html', '/screens/index.html'],
  ['app://ondraval/..%2f..%2fetc/passwd', null],
  ['app://ondraval/%2e%2e/screens-of-another/index.html', '/screens/screens-of-another/index.html'],
  ['app://ondraval/..%2fscreens-of-another/index.html', null],
  ['app://ondraval/%2e%2f', null],
  ['app://ondraval/%zz', null],
  ['app://ondraval:80/index.html', null],
  ['app://elsewhere/index.html', null],
  ['https://ondraval/index.html', null],
  ['index.html', null],
])('%s reaches %s', (address, file) => {
  expect(appFileFor('/screens', address)).toBe(file);
});

test('only its own pages may write to the clipboard and reach private addresses, and do nothing else', () => {
  for (const permission of ['clipboard-sanitized-write', 'local-network']) {
    expect(screensMayHave(permission, 'app://ondraval/')).toBe(true);
    expect(screensMayHave(permission, 'https://ondraval.example/')).toBe(false);
  }
  expect(screensMayHave('media', 'app://ondraval/')).toBe(false);
  expect(isAppAddress(null)).toBe(false);
});

test('the page may connect to its own server, the transcription service and the archive', () => {
  expect(contentSecurityPolicy('http://127.0.0.1:8080/api').split('; ')).toContain(
    'connect-src http://127.0.0.1:8080 https://transcription.ondraval.example https://archive.ondraval.example',
  );
});
