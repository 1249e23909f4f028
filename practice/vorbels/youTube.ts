/**
 * A council's channel on YouTube, and its meetings there. Nothing here happens by the clock: each time
 * that somebody asks how a meeting's video is getting on, it has come one step further.
 */
import { randomBytes } from 'node:crypto';
import { isOneOf } from '../../tools/records.ts';
import {
  type Council,
  type MeetingOnYouTube,
  type Privacy,
  type Store,
  councilIn,
} from '../council/store.ts';
import { page } from '../http/page.ts';
import type { Answer, Answerer } from '../http/scriptedServer.ts';
import { type Routes, bodyOf, forAPerson, forAnAdmin, refusal, success } from './answers.ts';

const PRIVACIES: readonly Privacy[] = ['unlisted', 'public', 'private'];
const STEPS_OF_A_SEND = ['waiting', 'uploading', 'processing', 'done'] as const;
/** With fewer, YouTube shows no chapters. */
const FEWEST_CHAPTERS = 3;
const USED = page('This page has been used', '');
const NO_CHANNEL = refusal(409, 'No YouTube channel is connected.');

export function youTubeRoutes(store: Store): Routes {
  const aboutAMeeting = (
    carryOut: (about: AboutAMeeting, body: Record<string, unknown>) => Answer,
  ): Answerer =>
    forAPerson(store, ({ council }, asked, named) => {
      const id = Number(named['meeting']);
      return carryOut({ council, id, on: onYouTubeOf(council, id) }, bodyOf(asked));
    });
  const connects = (answerer: Parameters<typeof forAnAdmin>[2]) =>
    forAnAdmin(store, 'connect or disconnect a channel', answerer);

  return {
    'GET /account/youtube/:council': forAPerson(store, ({ council }) =>
      success({ available: store.youTubeAvailable, channel: council.youTube }),
    ),
    'POST /account/youtube/:council/connect': connects(({ session, person }) => {
      const ticket = randomBytes(12).toString('hex');
      store.consentPages.set(ticket, { council: session.council, askedBy: person.name });
      return success({ address: `${store.vorbelsSecureAddress}/practice/google/${ticket}` });
    }),
    'GET /practice/google/:ticket': (_asked, { ticket = '' }) =>
      store.consentPages.has(ticket)
        ? page(
            'Choose a channel',
            `<p>Ondraval asks to send videos to it.</p>
            <p><a href="/practice/google/${ticket}/chosen">Practice channel</a></p>`,
          )
        : USED,
    'GET /practice/google/:ticket/chosen': (_asked, { ticket = '' }) => {
      const asked = store.consentPages.get(ticket);
      store.consentPages.delete(ticket);
      if (!asked) return USED;
      const council = councilIn(store, asked.council);
      council.youTube = {
        title: council.title,
        mustConnectAgain: false,
        connectedAtMs: Date.now(),
        connectedBy: asked.askedBy,
      };
      return page('The channel is connected', '<p>You can close this page.</p>');
    },
    'POST /account/youtube/:council/disconnect': connects(({ council }) => {
      const left = [...council.onYouTube].filter(([, { earlierShowing }]) => earlierShowing > 0);
      council.youTube = null;
      council.onYouTube.clear();
      return success({ leftShowing: left.map(([id]) => council.meetings.get(id)?.title ?? '') });
    }),

    'GET /account/youtube/:council/:meeting': aboutAMeeting((about) => {
      takeTheSendFurther(about);
      const { on, council, id } = about;
      const { live } = on;
      const liveVideo = live.videoId !== null && {
        privacy: live.privacy,
        ended: live.state === 'ended',
      };
      return success({
        send: on.send,
        onYouTube: on.onYouTube && {
          videoId: on.onYouTube.videoId,
          privacy: on.onYouTube.privacy,
        },
        otherVersion:
          on.onYouTube !== null && on.onYouTube.file !== council.recordings.get(id)?.path,
        earlierShowing: on.earlierShowing,
        liveVideo: liveVideo || null,
      });
    }),
    'POST /account/youtube/:council/:meeting/send': aboutAMeeting(({ council, on }, body) => {
      if (council.youTube === null) return NO_CHANNEL;
      if (on.onYouTube) on.onYouTube.privacy = 'private';
      const privacy = privacyIn(body);
      on.send = { state: 'waiting', privacy, videoId: null, chapters: null, failure: null };
      return success();
    }),
    'POST /account/youtube/:council/:meeting/privacy': aboutAMeeting(({ on }, body) => {
      if (on.onYouTube) on.onYouTube.privacy = privacyIn(body);
      if (on.send?.state === 'done') on.send.privacy = privacyIn(body);
      return success();
    }),

    'GET /account/youtube/:council/:meeting/live': aboutAMeeting((about) =>
      liveAnswer(store, about),
    ),
    'POST /account/youtube/:council/:meeting/live': aboutAMeeting((about, body) => {
      const { live } = about.on;
      live.chosen = body['on'] === true;
      if (live.chosen) live.privacy = privacyIn(body);
      return liveAnswer(store, about);
    }),
  };
}

type AboutAMeeting = { council: Council; id: number; on: MeetingOnYouTube };

function onYouTubeOf({ onYouTube }: Council, meeting: number): MeetingOnYouTube {
  const known = onYouTube.get(meeting) ?? {
    send: null,
    onYouTube: null,
    earlierShowing: 0,
    live: {
      chosen: false,
      privacy: null,
      state: null,
      startedAt: null,
      sentence: null,
      videoId: null,
    },
  };
  onYouTube.set(meeting, known);
  return known;
}

function takeTheSendFurther({ council, id, on }: AboutAMeeting): void {
  const { send } = on;
  const step = STEPS_OF_A_SEND.findIndex((state) => state === send?.state);
  const next = STEPS_OF_A_SEND[step + 1];
  if (!send || step === -1 || next === undefined) return;
  send.state = next;
  if (next !== 'done') return;
  const started = council.meetings.get(id)?.agenda.filter(({ offset }) => offset !== null) ?? [];
  send.chapters = started.length < FEWEST_CHAPTERS ? 0 : started.length;
  send.videoId = `practice-${id}`;
  const file = council.recordings.get(id)?.path ?? '';
  on.onYouTube = { videoId: send.videoId, privacy: send.privacy, file };
}

/** The live video begins with a public broadcast, and ends with it. */
function liveAnswer(store: Store, { council, id, on: { live } }: AboutAMeeting): Answer {
  const isOnAir = council.action !== 'offline' && council.eventId === id && council.public;
  if (live.chosen && isOnAir && live.state === null) {
    live.state = 'live';
    live.startedAt = council.startedAtMs;
    live.videoId = `practice-live-${id}`;
    live.sentence = 'This meeting is live on YouTube.';
  }
  if (live.state === 'live' && !isOnAir) {
    live.state = 'ended';
    live.sentence = 'This meeting was live on YouTube, and that has ended.';
  }
  const connected = council.youTube !== null && !council.youTube.mustConnectAgain;
  return success({ available: store.youTubeAvailable, connected, live });
}

function privacyIn({ privacy }: Record<string, unknown>): Privacy {
  return isOneOf(PRIVACIES, privacy) ? privacy : 'unlisted';
}
