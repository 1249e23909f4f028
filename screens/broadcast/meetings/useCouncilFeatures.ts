import { useEffect, useRef, useState } from 'react';
import { type CouncilFeatures, readCouncilFeatures } from '../../vorbels/councilFacts.ts';

const NOT_READ: CouncilFeatures = { committeeSystem: null, transcriptionOffered: null };

/** Read once. After a failure it is tried again when `triedAgainWith` changes. */
export function useCouncilFeatures(
  council: string,
  mayRead: boolean,
  triedAgainWith: string,
): CouncilFeatures {
  const [known, setKnown] = useState<{ council: string; features: CouncilFeatures } | null>(null);
  const asking = useRef<string | null>(null);
  const isKnown = known?.council === council;
  useEffect(() => {
    if (!mayRead || isKnown || asking.current === council) return;
    asking.current = council;
    void readCouncilFeatures(council)
      .then((features) => setKnown({ council, features }))
      .catch(() => {})
      .finally(() => {
        if (asking.current === council) asking.current = null;
      });
  }, [council, mayRead, isKnown, triedAgainWith]);
  return isKnown ? known.features : NOT_READ;
}
