/** The header with which every request to ve-zevoda says which tus protocol it speaks. */
export const TUS_RESUMABLE = 'Tus-Resumable';
export const TUS_VERSION = '1.0.0';
