/** What is different about a release for each system. */
import type { UpdateEnding } from '../../programs/main/updates/updateRelease.ts';

export type System = 'windows' | 'mac';

export type ReleaseFacts = {
  /** The system that a release is made on, as only that can sign for it. In Node.js's word. */
  readonly madeOn: string;
  /** The environment variables with the signing keys, which are kept nowhere else. */
  readonly signingKeys: readonly string[];
  /** The ending of the file that installed copies update from. */
  readonly ending: UpdateEnding;
};

export type Environment = Readonly<Record<string, string | undefined>>;

export const SYSTEMS: Readonly<Record<System, ReleaseFacts>> = {
  windows: {
    madeOn: 'win32',
    signingKeys: [
      'AZURE_TENANT_ID',
      'AZURE_CLIENT_ID',
      'AZURE_CLIENT_SECRET',
      'ARTIFACT_SIGNING_ENDPOINT',
      'ARTIFACT_SIGNING_ACCOUNT',
      'ARTIFACT_SIGNING_PROFILE',
    ],
    ending: '.exe',
  },
  mac: {
    madeOn: 'darwin',
    signingKeys: [
      'CSC_LINK',
      'CSC_KEY_PASSWORD',
      // Without these three a copy is still made, and then blocked by every Mac.
      'APPLE_API_KEY',
      'APPLE_API_KEY_ID',
      'APPLE_API_ISSUER',
    ],
    ending: '.zip',
  },
};
