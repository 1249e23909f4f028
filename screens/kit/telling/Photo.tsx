import type { ReactElement } from 'react';
import './photo.css';

/** Somebody's face, beside their name. Without one its place is kept. */
export function Photo({ address }: { address: string | null }): ReactElement {
  if (address === null) return <span className="photo" />;
  return <img className="photo" src={address} alt="" width="96" height="96" />;
}
