/** When the system says that the computer last woke. */
import type { LastWoke } from '../captureHostParts.ts';

export function lastWokeInWords(_lastWoke: LastWoke): string {
  return '';
}
