/**
 * Where this device must send a council's sound, and with which name and password. Null for what
 * vorbels leaves out.
 */
export type WhereToPublish = {
  address: string | null;
  user: string | null;
  password: string | null;
};
