/** Where this device is to send a council's sound, and as whom; null for what vorbels leaves out. */
export type WhereToPublish = {
  address: string | null;
  user: string | null;
  password: string | null;
};
