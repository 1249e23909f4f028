/**
 * Where the maker's own servers are: all that an installed copy talks to. The names are of a domain
 * that nobody can own, so that a sign-in cannot reach a stranger before the release fills them in.
 */
export const LIVE_VORBELS_URL = 'https://vorbels.ondraval.example';
export const LIVE_UPLOAD_URL = 'https://ve-zevoda.ondraval.example';
