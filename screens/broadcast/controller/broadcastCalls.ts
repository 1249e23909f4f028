/** The calls to vorbels that every broadcast needs, wherever its sound comes from. */
import { publishAddressFor, uploadServiceAddress } from '../../vorbels/addresses.ts';
import {
  changePublicBroadcast,
  changeTranscription,
  pauseMeeting,
  prepareMeeting,
  resumeMeeting,
  sendSilenceAlert,
  startMeeting,
  stopMeeting,
  unprepareMeeting,
} from '../../vorbels/broadcasts/broadcastOrders.ts';
import {
  readAfterStop,
  readControlRow,
  readStreamHealth,
  readWhereToPublish,
} from '../../vorbels/broadcasts/broadcastReads.ts';
import { checkTestBroadcast } from '../../vorbels/broadcasts/testBroadcastCheck.ts';
import { vorbelsBaseAddress } from '../../vorbels/client/address.ts';
import { vorbelsFor, type VorbelsSession } from '../../vorbels/client/vorbelsSession.ts';
import { isKnownCouncil } from '../../vorbels/councilFacts.ts';
import type { BroadcastCalls } from './controllerParts.ts';
import { readMeetingsWindow, readTodaysMeetings } from '../../vorbels/meetings/meetings.ts';

const CALLS = {
  changePublicBroadcast,
  changeTranscription,
  checkTestBroadcast,
  pauseMeeting,
  prepareMeeting,
  readAfterStop,
  readControlRow,
  readMeetingsWindow,
  readStreamHealth,
  readTodaysMeetings,
  readWhereToPublish,
  resumeMeeting,
  sendSilenceAlert,
  startMeeting,
  stopMeeting,
  unprepareMeeting,
};

export function broadcastCallsFor(session: VorbelsSession): BroadcastCalls {
  return {
    ...vorbelsFor(session, CALLS),
    sessionToken: session.token,
    vorbelsBaseAddress,
    uploadServiceAddress,
    publishAddressFor: (given) => publishAddressFor(session.council, given),
    isKnownCouncil,
  };
}
