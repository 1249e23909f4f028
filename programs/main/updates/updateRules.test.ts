import { expect, test } from 'vitest';
import { SETTINGS } from '../../../protocol/settings.ts';
import { feedAddressAllowed, readUpdateRelease } from './updateRelease.ts';
import { macUpdatesSwitch, windowsUpdatesSwitch } from './updatesSwitch.ts';
import { installerRefusal, readSignedFacts } from './windows/signedFacts.ts';

const FEED = 'https://download.example:8443/windows/update.json';
const RELEASE = {
  version: '1.0.3',
  build: 12,
  sha256: '0a'.repeat(32),
  size: 5,
  url: 'https://download.example:8443/windows/new.exe',
};

test('update.json is read field by field', () => {
  const given = { ...RELEASE, url: 'new.exe', more: 1 };
  expect(readUpdateRelease(given, FEED, '.exe')).toEqual(RELEASE);
  for (const [changed, sentence] of [
    [{ version: '1.0' }, "update.json's version is not like 1.0.0"],
    [{ build: 1.5 }, "update.json's build is not a whole number above 0"],
    [{ sha256: '0A'.repeat(32) }, "update.json's sha256 is not 64 lower-case hex digits"],
    [{ size: '5' }, "update.json's size is not a whole number of bytes"],
    [{ url: null }, 'update.json has no url'],
    [{ url: 'https://' }, "update.json's url is not an address"],
    [
      { url: 'https://download.example/new.exe' },
      "update.json's url is not on the feed's own host: https://download.example",
    ],
    [{ url: 'new.EXE' }, "update.json's url is not a .exe"],
  ] as const) {
    expect(readUpdateRelease({ ...RELEASE, ...changed }, FEED, '.exe')).toBe(sentence);
  }
  expect(readUpdateRelease([RELEASE], FEED, '.exe')).toBe('update.json is not an object');
});

test('a feed is read over https, or from this computer', () => {
  const addresses = [
    'https://anywhere.example/x',
    'http://localhost:8000/x',
    'http://127.0.0.1/x',
    'http://127.0.0.1.example/x',
    'http://192.168.0.1/x',
    'file:///x',
    'x',
  ];
  expect(addresses.map(feedAddressAllowed)).toEqual([true, true, true, false, false, false, false]);
});

test('only an installed copy of no store, packed with a feed, updates itself', () => {
  const copy = { platform: 'win32', isInstalled: true, isFromAStore: false };
  const manifest = { windowsUpdates: { feed: FEED, build: 11 }, macUpdates: null };
  expect(windowsUpdatesSwitch(manifest, copy)).toEqual({ feed: FEED, build: 11 });
  for (const [given, changed] of [
    [manifest, { isFromAStore: true }],
    [manifest, { isInstalled: false }],
    [manifest, { platform: 'darwin' }],
    [null, {}],
    [{ windowsUpdates: { feed: 'http://far.example', build: 11 } }, {}],
    [{ windowsUpdates: { feed: FEED, build: '11' } }, {}],
  ] as const) {
    expect(windowsUpdatesSwitch(given, { ...copy, ...changed })).toHaveProperty('because');
  }
  const mac = { ...copy, platform: 'darwin' };
  expect(macUpdatesSwitch(manifest, mac)).toEqual({
    because: 'this build was packed without macUpdates',
  });
  expect(macUpdatesSwitch({ macUpdates: { feed: FEED } }, mac)).toEqual({ feed: FEED });
});

const { publisher, publisherCountry, artifactSigningProfile } = SETTINGS;
const SIGNED = [
  'status=Valid',
  `subject=CN="${publisher.toUpperCase()}", O=${publisher}, L="Here, there", C=${publisherCountry}`,
  'usage=1.3.6.1.4.1.311.97.1.0',
  `usage=${artifactSigningProfile}`,
  'timeStamped=True',
  'product=Ondraval',
  'fileVersion=1.0.3.12',
];

test.each([
  ['', '', null],
  ['status=Valid', 'status=NotSigned', 'Windows says its signature is NotSigned'],
  [`O=${publisher}`, `O="x, O=${publisher}"`, 'it is signed by'],
  [`O=${publisher}`, `O=${publisher}, O=${publisher}`, 'it is signed by'],
  [`C=${publisherCountry}`, `C=${publisherCountry.toLowerCase()}`, 'not in'],
  ['97.1.0', '97.1.1', "its certificate is not from Microsoft's Artifact Signing"],
  [`usage=${artifactSigningProfile}`, 'usage=1.2.3', 'own Artifact Signing profile'],
  ['timeStamped=True', 'timeStamped=False', 'its signature has no time stamp'],
  ['product=Ondraval', 'product=Ondraval usage=1', 'it installs "Ondraval usage=1", not Ondraval'],
  ['1.0.3.12', '1.0.3.11', 'it is version 1.0.3.11, and update.json says 1.0.3.12'],
])('an installer with %j as %j: %s', (from, to, why) => {
  const refusal = installerRefusal(readSignedFacts(SIGNED.join('\r\n').replace(from, to)), RELEASE);
  if (why === null) expect(refusal).toBeNull();
  else expect(refusal).toContain(why);
});

function said(...lines: string[]) {
  return readSignedFacts([...SIGNED, ...lines].join('\n'));
}

test('whatever else PowerShell says is an error', () => {
  expect(() => said('Loading')).toThrow('not one of its own: "Loading"');
  expect(() => said('usage=1.2.3')).toThrow("a usage after the product's name");
  expect(() => said('status=Valid')).toThrow('2 lines for status, not one');
  expect(() => readSignedFacts('')).toThrow('0 lines for status, not one');
});
