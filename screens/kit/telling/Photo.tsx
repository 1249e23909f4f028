import type { ReactElement } from 'react';
import './photo.css';

/** A person's photo beside their name. Without an address, its room is kept. */
export function Photo({ address }: { address: string | null }): ReactElement {
  if (address === null) return <span className="photo" />;
  return <img className="photo" src={address} alt="" width="96" height="96" />;
}
