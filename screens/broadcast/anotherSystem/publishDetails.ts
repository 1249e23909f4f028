/** Where the other system streams to, split into the fields that such systems have. */

export type PublishDetails = {
  server: string;
  streamName: string;
  user: string | null;
  password: string | null;
};

/** A sign-in in the address is taken out, as the server field would show it. */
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
