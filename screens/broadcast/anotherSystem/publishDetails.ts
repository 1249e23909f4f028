/** Where the other system is to stream to, in the fields that such systems ask for. */

export type PublishDetails = {
  server: string;
  streamName: string;
  user: string | null;
  password: string | null;
};

/** A sign-in within the address would show in the server field. */
const SIGN_IN_PART = /^([^:/]+:\/\/)[^/@]*@/;

export function splitPublishAddress(
  address: string,
  user: string | null,
  password: string | null,
): PublishDetails {
  const end = address.lastIndexOf('/');
  return {
    server: address.slice(0, end).replace(SIGN_IN_PART, '$1'),
    streamName: address.slice(end + 1),
    user: user || null,
    password: password || null,
  };
}
