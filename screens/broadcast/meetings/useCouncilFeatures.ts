/*
 * Reads the features once they may be read, and gives nulls until they are known.
 */
import { useEffect, useRef, useState } from 'react';
import { type CouncilFeatures, readCouncilFeatures } from '../../vorbels/councilFacts.ts';
import { useVorbelsSession } from '../../vorbels/useVorbelsSession.ts';

const NOT_READ: CouncilFeatures = { committeeSystem: null, transcriptionOffered: null };

/**
 * Reads the council's features once. After a failure, a change of `triedAgainWith` reads them
 * again.
 */
export function useCouncilFeatures(mayRead: boolean, triedAgainWith: string): CouncilFeatures {
  const session = useVorbelsSession();
  const [features, setFeatures] = useState<CouncilFeatures | null>(null);
  // A ref, as it has to hold between renders without causing one.
  const isAsking = useRef(false);
  const isKnown = features !== null;
  useEffect(() => {
    // `triedAgainWith` is not used in here: it is among the dependencies so that a change runs the
    // effect again. Known features or a request under way end it at this line.
    if (!mayRead || isKnown || isAsking.current) return;
    isAsking.current = true;
    void readCouncilFeatures(session)
      .then(setFeatures)
      .catch(() => {})
      .finally(() => (isAsking.current = false));
  }, [session, mayRead, isKnown, triedAgainWith]);
  return features ?? NOT_READ;
}
