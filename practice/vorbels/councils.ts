/** What vorbels knows about a council itself. */
import type { Store } from '../council/store.ts';
import { type Routes, refusal, success } from './answers.ts';

/**
 * Copies one council's record into the field names of the answer. A council without a committee
 * system gets null for provider and provider_url, and the transcription flag goes out as 1 or 0.
 */
export function councilRoutes(store: Store): Routes {
  return {
    'GET /info/account/:council': (_asked, named) => {
      const council = store.councils.get(named['council'] ?? '');
      if (!council) return refusal(404, 'Account Not Found');
      const { website, committeeSystem, publicPage, transcriptionOffered } = council;
      return success({
        account: {
          link: website,
          provider_url: committeeSystem?.address ?? null,
          shorturl: publicPage,
          provider: committeeSystem?.kind ?? null,
          transcriptionenabled: transcriptionOffered ? 1 : 0,
        },
      });
    },
  };
}
