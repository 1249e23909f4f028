/** Sends the same file with tus-js-client, as its guide for Node.js shows. */
import { createReadStream } from 'node:fs';
import { join } from 'node:path';
import { Upload } from 'tus-js-client';
import { JOINED_FILE_NAME } from '../../programs/finish/joining/joinedRecording.ts';
import { tellWhatItTook } from './whatItTook.ts';

const [, , folder = '', endpoint = ''] = process.argv;
await tellWhatItTook(
  () =>
    new Promise<void>((resolve, reject) => {
      // start() returns before the file is sent, so the promise settles from the two callbacks. On
      // an error it rejects, and no figures go to the process that started this one.
      const upload = new Upload(createReadStream(join(folder, JOINED_FILE_NAME)), {
        endpoint,
        onError: reject,
        onSuccess: () => resolve(),
      });
      upload.start();
    }),
);
