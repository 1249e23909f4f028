/** vorbels as the broadcast controllers ask it in the application. */
import { publishAddressFor, uploadServiceAddress } from '../../vorbels/addresses.ts';
import * as orders from '../../vorbels/broadcasts/broadcastOrders.ts';
import * as reads from '../../vorbels/broadcasts/broadcastReads.ts';
import { vorbelsBaseAddress } from '../../vorbels/client/address.ts';
import { currentSessionToken } from '../../vorbels/client/currentSessionToken.ts';
import { isKnownCouncil } from '../../vorbels/councilFacts.ts';
import { readMeetingsWindow, readTodaysMeetings } from '../../vorbels/meetings/meetings.ts';
import type { BroadcastCalls } from './controllerParts.ts';

export const broadcastCalls: BroadcastCalls = {
  ...orders,
  ...reads,
  currentSessionToken,
  isKnownCouncil,
  publishAddressFor,
  readMeetingsWindow,
  readTodaysMeetings,
  uploadServiceAddress,
  vorbelsBaseAddress,
};
