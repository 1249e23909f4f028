import { type ReactElement, useId } from 'react';
import { realTimers } from '../../../tools/timers.ts';
import { createStore, useController, useStore } from '../../kit/index.ts';
import { readStreamHealth } from '../../vorbels/broadcasts/broadcastReads.ts';
import { currentSessionToken } from '../../vorbels/client/currentSessionToken.ts';
import { readLivePicture } from '../../vorbels/broadcasts/monitor.ts';
import {
  LABEL_PICTURE,
  MESSAGE_PICTURE_ARRIVING,
  PICTURE_DESCRIBED,
  pictureAgeLine,
} from '../words/anotherSystem.ts';
import { createLivePicture, NO_PICTURE } from './livePicture.ts';
import './listeners.css';

const NOT_READ_YET = createStore(NO_PICTURE);

export function LivePicture({ council }: { council: string }): ReactElement | null {
  const heading = useId();
  const controller = useController(
    () =>
      createLivePicture({
        council,
        currentSessionToken,
        readLivePicture,
        readStreamHealth,
        timers: realTimers,
        monotonicNow: () => performance.now(),
      }),
    council,
  );
  const picture = useStore(controller ?? NOT_READ_YET);
  if (picture.shows === 'nothing') return null;
  return (
    <section aria-labelledby={heading}>
      <h4 id={heading}>{LABEL_PICTURE}</h4>
      {picture.shows === 'frame' ? (
        <>
          <img
            className="picture"
            src={picture.address}
            width="640"
            height="360"
            alt={PICTURE_DESCRIBED}
          />
          <p className="small">{pictureAgeLine(picture.ageSeconds)}</p>
        </>
      ) : (
        <p>{MESSAGE_PICTURE_ARRIVING}</p>
      )}
    </section>
  );
}
