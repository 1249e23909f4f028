import { expect, test } from 'vitest';
import { createRedactor } from './redaction.ts';

test.each([
  {
    kept: [],
    text: 'rtmps://user:pass@host/live and rtmps://me:@host',
    left: 'rtmps://user:<struck-out>@host/live and rtmps://me:<struck-out>@host',
  },
  {
    kept: [],
    text: 'rtmps://user@host:443/live at 10:30, a@b',
    left: 'rtmps://user@host:443/live at 10:30, a@b',
  },
  {
    kept: ['p@ss'],
    text: 'rtmps://user:p@ss@host, p@ss, p%40ss',
    left: 'rtmps://user:<struck-out>@host, <struck-out>, <struck-out>',
  },
  { kept: ['tea', 'teapot'], text: 'teapot tea', left: '<struck-out> <struck-out>' },
  { kept: [''], text: 'nothing to hide', left: 'nothing to hide' },
])('with $kept kept out: $text', ({ kept, text, left }) => {
  const redactor = createRedactor();
  for (const secret of kept) redactor.keepOut(secret);
  expect(redactor.redact(text)).toBe(left);
});
