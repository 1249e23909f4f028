/** The options of one publish: plain data, as it is sent to the sending thread. */
import type { WaysToAHost } from '../../shared/ways/proxyAnswer.ts';
import type { PictureFormat } from './publishing.ts';

export type PublisherOptions = {
  /** From the beginning until Wowza accepts the publish, across every connection. */
  answerDueMilliseconds?: number;
  /** How long frames that still wait at the stop are let go. */
  stopDrainMilliseconds?: number;
  stopAnswerMilliseconds?: number;
  /** How often Wowza is asked to acknowledge what it received; 0 does not ask. */
  acknowledgementWindowBytes?: number;
  /** The stream time of the first frame sent. */
  firstFrameMilliseconds?: number;
  /** Directly or through which proxies the host is reached. Only connections inside TLS use this. */
  ways?: WaysToAHost;
  /** Certificate authorities in PEM, trusted in place of the computer's. */
  authorities?: string[];
  /** Given only for a publish that carries a picture, which no broadcast does. */
  video?: PictureFormat;
};

export const DEFAULT_ANSWER_DUE_MILLISECONDS = 20_000;
export const DEFAULT_STOP_DRAIN_MILLISECONDS = 2000;
export const DEFAULT_STOP_ANSWER_MILLISECONDS = 2000;
/** About half a second of sound. */
export const DEFAULT_ACKNOWLEDGEMENT_WINDOW_BYTES = 4096;
/** The time that Wowza has to close its side, once it has answered the stop. */
export const CLOSE_IN_ORDER_MILLISECONDS = 1000;
