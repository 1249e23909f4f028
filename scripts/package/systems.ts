/** What is different about a release for each system. */
import type { UpdateEnding } from '../../programs/main/updates/updateRelease.ts';

export type System = 'windows' | 'mac';

export type ReleaseFacts = {
  /** Only the system itself can sign for it. In the runtime's own word. */
  readonly madeOn: string;
  /** What it is signed with comes from the environment, and stands nowhere else. */
  readonly signingKeys: readonly string[];
  /** Of the file that installed copies update from. */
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
      // Without them a copy is made all the same, which every Mac blocks.
      'APPLE_API_KEY',
      'APPLE_API_KEY_ID',
      'APPLE_API_ISSUER',
    ],
    ending: '.zip',
  },
};
