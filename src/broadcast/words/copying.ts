/** Copying a detail to type into another system. */

export const COPIED_TEXT = 'Copied.';
export const COULD_NOT_COPY_TEXT = 'This device would not copy it. Select it and copy it by hand.';

export function copyThisLabel(what: string): string {
  return `Copy the ${what.toLowerCase()}`;
}

export function showOrHideLabel(verb: 'Show' | 'Hide', what: string): string {
  return `${verb} the ${what.toLowerCase()}`;
}
