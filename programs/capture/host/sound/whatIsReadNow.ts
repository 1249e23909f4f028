/**
 * What the broadcast under way reads, decided anew at each listing. This is the only place that
 * tells the core to read an input, and it never puts another in the place of the one chosen.
 */
import { keepTheChoice } from '../../inputs/inputChoice.ts';
import { whatIsRead, type InputDecision } from '../../inputs/whichInput.ts';
import { describeSource, type SoundSource } from '../../sound/soundSource.ts';
import type { InputState } from '../../warnings/warningRules.ts';
import {
  changeTheWaitingStart,
  chooseByName,
  letAStartWait,
  namesListed,
  namesOffered,
  setWhatIsRead,
  type BroadcastInputs,
} from '../broadcast/broadcastInputs.ts';
import type { HostBroadcast } from '../broadcast/hostBroadcast.ts';
import type { Host } from '../host.ts';
import { workOutTheWarnings } from './soundAndWarnings.ts';
import { tellTheScreens } from '../status.ts';

export function decideWhatIsRead(host: Host, broadcast: HostBroadcast, reason: string): void {
  const { inputs } = broadcast;
  const waiting = inputs.startWaits;
  const aReaderRuns = inputs.reading !== null && waiting === null;
  const decision = whatIsRead(
    inputs.choice,
    namesOffered(inputs, host.inputIds),
    inputs.reading,
    aReaderRuns ? namesListed(inputs) : null,
  );
  sayWhyTheChoiceIsNotOffered(host, inputs, decision);
  const reasoning = `${reason}: ${decision.why}`;
  if (waiting?.retryWaitIsOver === false && decision.read === inputs.reading) {
    // By the end of the wait another input may have taken its place.
    changeTheWaitingStart(inputs, { decidedByAListingAfter: null });
    host.repeatedFailures.line(
      `${reasoning}: it is started again only if a listing made once the retry schedule's wait is over still shows it`,
    );
    tellTheScreens(host);
    return;
  }
  letAStartWait(inputs, null);
  if (decision.read !== null && decision.takenAsTheChoice)
    keepAsTheChoice(host, inputs, decision.read);
  readNow(host, broadcast, decision.read, {
    nothingBecause: decision.read === null ? decision.because : 'read',
    reasoning,
    aStartWaited: waiting !== null,
    // A switch that waited for this listing is still one.
    asASwitch: waiting?.because === 'aChoice',
  });
}

export type Reading = {
  readonly nothingBecause: InputState;
  readonly reasoning: string;
  readonly aStartWaited: boolean;
  /** The officer chose the input. Until its first samples come, zeros are recorded as the room. */
  readonly asASwitch: boolean;
};

export function readNow(
  host: Host,
  broadcast: HostBroadcast,
  input: string | null,
  { nothingBecause, reasoning, aStartWaited, asASwitch }: Reading,
): void {
  const { inputs, sound } = broadcast;
  const before = inputs.reading;
  const source = sourceNamed(input);
  setWhatIsRead(inputs, input, nothingBecause);
  if (input !== before) {
    host.repeatedFailures.over();
    host.parts.log(
      `what is read changes from ${describeSource(sourceNamed(before))} to ${describeSource(source)}: ${reasoning}`,
    );
    sound.zeros.forget();
    sound.lowLevel.forget();
    host.core.readFrom(source, asASwitch);
  } else if (aStartWaited && source !== null) {
    host.repeatedFailures.line(`${reasoning}: it is started again`);
    startTheReaderAgain(host, source);
  } else if (aStartWaited) {
    host.parts.log(reasoning);
    // The switch that waited for this input is over.
    if (asASwitch) host.core.readFrom(null);
  }
  workOutTheWarnings(host, broadcast);
  tellTheScreens(host);
}

/** What the core logs meanwhile is folded with the failures that led here. */
export function startTheReaderAgain(host: Host, source: SoundSource): void {
  host.repeatedFailures.restartBegins();
  host.coreLinesAreARestarts = true;
  try {
    host.core.readFrom(source);
  } finally {
    host.coreLinesAreARestarts = false;
  }
}

export function keepAsTheChoice(host: Host, inputs: BroadcastInputs, name: string): void {
  const { runFolder, log } = host.parts;
  chooseByName(inputs, name);
  void host.choicesInTurn(() => keepTheChoice(runFolder, name, log));
}

export function sayWhyTheChoiceIsNotOffered(
  host: Host,
  { choice, listing }: BroadcastInputs,
  decision: InputDecision,
): void {
  const why = listing.find(({ name }) => name === choice)?.whyItCannotBeChosen;
  if (!why || decision.read === choice) return;
  host.parts.log(
    `the input "${choice}" is listed, but cannot be chosen by its name, so it is taken as not connected: ${why}`,
  );
}

export function sourceNamed(input: string | null): SoundSource | null {
  return input === null ? null : { kind: 'input', name: input };
}
