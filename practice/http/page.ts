/** Pages that the practice servers show to people. */
import type { Answer } from './scriptedServer.ts';

/** `content` is HTML: text from outside must have gone through `asText`. */
export function page(title: string, content: string): Answer {
  const head = `<!doctype html><html lang="en"><meta charset="utf-8"><title>${title}</title>`;
  return {
    headers: { 'content-type': 'text/html; charset=utf-8' },
    body: `${head}<h1>${title}</h1>${content}</html>`,
  };
}

export function asText(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('"', '&quot;');
}
