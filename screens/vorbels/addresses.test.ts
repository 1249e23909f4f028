import { expect, test } from 'vitest';
import { rtmpsPublishAddress, safeWebAddress, shortAddressText } from './addresses.ts';

test.each([
  ['RTMPS://Host:1936/live/abc?k=v', 'rtmps://Host:1936/live/abc?k=v'],
  [' rtmp://user:secret@host:1935/live/abc?k=v#f', 'rtmps://host:443/live/abc'],
  ['rtmp://host/', 'rtmps://ingest:443/abc/abc-live'],
  ['rtmp://ho st/live', 'rtmps://ingest:443/abc/abc-live'],
  ['', 'rtmps://ingest:443/abc/abc-live'],
  [null, 'rtmps://ingest:443/abc/abc-live'],
])('publishes to %j at %s', (given, address) => {
  expect(rtmpsPublishAddress('ingest', 'abc', given)).toBe(address);
});

test('opens only addresses that go over HTTPS, and shows them shortly', () => {
  const address = safeWebAddress(' http://Democracy.ferncombe.gov.uk/meetings/ ');
  expect(address).toBe('https://democracy.ferncombe.gov.uk/meetings/');
  expect(shortAddressText(address ?? '')).toBe('democracy.ferncombe.gov.uk/meetings');
  expect(shortAddressText('https://a.example:8443/?q=1')).toBe('a.example:8443?q=1');
  for (const refused of ['javascript:alert(1)', 'file:///etc', 'www.a.example', '', null, 7]) {
    expect(safeWebAddress(refused)).toBeNull();
  }
});
