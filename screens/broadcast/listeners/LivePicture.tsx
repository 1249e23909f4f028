import { type ReactElement, useId } from 'react';
import { realTimers } from '../../../tools/timers.ts';
import { createStore, useController, useStore } from '../../kit/index.ts';
import { readStreamHealth } from '../../vorbels/broadcasts/broadcastReads.ts';
import { useVorbelsSession } from '../../vorbels/useVorbelsSession.ts';
import { vorbelsFor } from '../../vorbels/client/vorbelsSession.ts';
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

export function LivePicture(): ReactElement | null {
  const session = useVorbelsSession();
  const heading = useId();
  const controller = useController(() =>
    createLivePicture({
      ...vorbelsFor(session, { readLivePicture, readStreamHealth }),
      timers: realTimers,
      monotonicNow: () => performance.now(),
    }),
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
