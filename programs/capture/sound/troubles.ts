/** Tells each trouble once as it begins and once as it is mended, however often it recurs. */

export type SoundTrouble =
  | 'inputCannotBeRead'
  | 'noSoundFromTheInput'
  | 'encoderNotWorking'
  | 'encoderGaveAnotherFormat';

export type TroublesListener<Word extends string = SoundTrouble> = {
  trouble(word: Word): void;
  mended(word: Word): void;
};

export type Troubles<Word extends string = SoundTrouble> = {
  /** Gives false when the trouble is in force already, so that its log line is written only once. */
  begin(word: Word): boolean;
  end(word: Word): void;
};

export function createTroubles<Word extends string = SoundTrouble>(
  listener: TroublesListener<Word>,
): Troubles<Word> {
  const inForce = new Set<Word>();
  return {
    begin(word) {
      if (inForce.has(word)) return false;
      inForce.add(word);
      listener.trouble(word);
      return true;
    },
    end(word) {
      if (inForce.delete(word)) listener.mended(word);
    },
  };
}
