/**
 * Reads the three calls that start a broadcast or carry one on. The main process has read them
 * already; what counts is checked again here, before anything is sent or any folder is named.
 */
import {
  isACouncilName,
  type PublishAddress,
  type PublishCredential,
} from '../../../protocol/captureProtocol.ts';
import { isARecord, textIn } from '../../../tools/records.ts';
import { whatIsWrongWith } from '../sending/publishAddressRules.ts';
import { credentialFrom, publishAddressFrom } from '../sending/publishTo.ts';
import { isAnId } from '../../recordings/recordingsFolder.ts';

/** The sentence is for the officer, the reason for the log alone. */
export type Refusal = { readonly refusal: string; readonly why: string };

export type WhereToSend = {
  readonly address: PublishAddress;
  readonly credential: PublishCredential | null;
};

export type BroadcastRequest = WhereToSend & {
  readonly meeting: {
    readonly vorbelsAddress: string;
    readonly council: string;
    readonly meetingId: number;
    readonly meetingTitle: string;
  };
};

export type ResumeRequest = { readonly recording: string; readonly vorbelsAddress: string };

export const MESSAGE_NOT_A_BROADCAST =
  'The broadcast could not be started: the app did not say which meeting, or where to send it.';
export const MESSAGE_ADDRESS_CANNOT_BE_USED =
  "The broadcast could not be started: Ondraval's address for this council's sound cannot be used. Call support.";
export const MESSAGE_NOWHERE_TO_SEND =
  'The broadcast could not be carried on: the app did not say where to send it.';
export const MESSAGE_NOT_CARRIED_ON =
  "That meeting's recording is not on this device, or the meeting was stopped.";

export function readTheRequest(broadcast: unknown): BroadcastRequest | Refusal {
  const given = isARecord(broadcast) ? broadcast : {};
  const council = textIn(given, 'council') ?? '';
  const meetingId = given['meetingId'];
  if (!isACouncilName(council) || !isAMeetingId(meetingId)) {
    return { refusal: MESSAGE_NOT_A_BROADCAST, why: 'no council, or no meeting' };
  }
  const vorbelsAddress = textIn(given, 'vorbelsAddress');
  if (vorbelsAddress === null || !isAVorbelsAddress(vorbelsAddress)) {
    return { refusal: MESSAGE_NOT_A_BROADCAST, why: NOT_A_VORBELS_ADDRESS };
  }
  const whereToSend = readWhereToSend(given, textIn(given, 'publishAddress') ?? '');
  if ('refusal' in whereToSend) return whereToSend;
  const meetingTitle = textIn(given, 'meetingTitle') ?? '';
  return { meeting: { vorbelsAddress, council, meetingId, meetingTitle }, ...whereToSend };
}

export function readTheConnectRequest(to: unknown): WhereToSend | Refusal {
  const given = isARecord(to) ? to : {};
  const publishAddress = textIn(given, 'publishAddress');
  return publishAddress
    ? readWhereToSend(given, publishAddress)
    : { refusal: MESSAGE_NOWHERE_TO_SEND, why: 'no publish address was given' };
}

/** A resume has no publish address: nothing is sent until vorbels is seen to have the meeting. */
export function readTheResumeRequest(
  recording: unknown,
  vorbelsAddress: unknown,
): ResumeRequest | Refusal {
  if (!isAnId(recording)) {
    return { refusal: MESSAGE_NOT_CARRIED_ON, why: "what was given is not a recording's id" };
  }
  if (typeof vorbelsAddress !== 'string' || !isAVorbelsAddress(vorbelsAddress)) {
    return { refusal: MESSAGE_NOT_CARRIED_ON, why: NOT_A_VORBELS_ADDRESS };
  }
  return { recording, vorbelsAddress };
}

const NOT_A_VORBELS_ADDRESS = "vorbels' address is not an http or https address";

/** What is asked of vorbels is public, so either scheme will do. */
function isAVorbelsAddress(text: string): boolean {
  const scheme = URL.parse(text)?.protocol;
  return scheme === 'http:' || scheme === 'https:';
}

function isAMeetingId(value: unknown): value is number {
  return Number.isSafeInteger(value) && Number(value) > 0;
}

function readWhereToSend(
  given: Record<string, unknown>,
  publishAddress: string,
): WhereToSend | Refusal {
  const address = publishAddressFrom(publishAddress);
  const fault = address && whatIsWrongWith(address);
  if (address === null || fault !== null) {
    return {
      refusal: MESSAGE_ADDRESS_CANNOT_BE_USED,
      why:
        fault === null
          ? 'the publish address is not rtmps:// or rtmp:// to a host, an application and a stream'
          : `the publish address cannot be used: ${fault}`,
    };
  }
  const credential = credentialFrom(textIn(given, 'publishUser'), textIn(given, 'publishPassword'));
  return { address, credential };
}
