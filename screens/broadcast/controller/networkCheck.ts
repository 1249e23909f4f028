/** Tests the network between this device and vorbels's servers. */
import {
  isStreamingOrPaused,
  preparedMeetingId,
  type ControlRow,
} from '../../../protocol/controlRow.ts';
import { isSessionLost } from '../../vorbels/client/vorbelsError.ts';
import type { WhereToPublish } from '../../vorbels/broadcasts/whereToPublish.ts';
import type { NoAddressBecause } from '../words/networkCheck.ts';
import type { Controller } from './controller.ts';
import {
  beginTheNetworkCheck,
  endTheNetworkCheck,
  keepTheNetworkCheck,
  theNetworkCheckFailed,
} from './known/networkChecked.ts';
import { messageOf, refusedInWords } from './failures.ts';
import { readTheRow } from './atVorbels/row.ts';

export async function checkTheNetwork(controller: Controller): Promise<void> {
  const { known, parts, changed } = controller;
  const { capture, council, vorbels } = parts;
  const { network } = known;
  if (capture === null || network.testing) return;
  beginTheNetworkCheck(network);
  changed();
  try {
    const row = await readTheRow(controller).catch(() => null);
    let noAddressBecause = whyNoPublishAddress(row);
    let where: WhereToPublish | null = null;
    if (noAddressBecause === null) {
      where = await readTheCredential(controller);
      if (where === null) noAddressBecause = 'noCredential';
    }
    const asked = capture.checkTheNetwork({
      vorbelsAddress: vorbels.vorbelsBaseAddress(),
      uploadAddress: vorbels.uploadServiceAddress(),
      council,
      publishAddress: where && vorbels.publishAddressFor(where.address),
      publishUser: where?.user ?? null,
      publishPassword: where?.password ?? null,
    });
    const results = await refusedInWords(asked);
    // If a meeting has begun in the meantime, the results are out of date.
    if (known.status.phase === 'idle') {
      keepTheNetworkCheck(network, { results, testedAt: parts.now(), noAddressBecause });
    }
  } catch (failure) {
    if (isSessionLost(failure)) known.given.checkSession(null);
    else if (known.status.phase === 'idle') theNetworkCheckFailed(network, messageOf(failure));
  }
  endTheNetworkCheck(network);
  changed();
}

/** A broadcast that is under way or prepared must not be disturbed. */
function whyNoPublishAddress(row: ControlRow | null): NoAddressBecause | null {
  if (row === null) return 'rowNotRead';
  return isStreamingOrPaused(row) || preparedMeetingId(row) !== null ? 'meetingUnderWay' : null;
}

async function readTheCredential(controller: Controller): Promise<WhereToPublish | null> {
  try {
    return await controller.parts.vorbels.readWhereToPublish();
  } catch (failure) {
    if (isSessionLost(failure)) throw failure;
    return null;
  }
}
