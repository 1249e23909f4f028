/*
 * Gives the shape of a function that makes a publisher, so that code can be handed one without
 * naming its implementation.
 */
import type { PublishAddress, PublishCredential } from '../../shared/protocol/captureProtocol.ts';
import type { PublisherOptions } from '../rtmp/publisherOptions.ts';
import type { Publisher, PublisherListener } from '../rtmp/publishing.ts';

export type MakePublisher = (
  address: PublishAddress,
  credential: PublishCredential | null,
  listener: PublisherListener,
  options: PublisherOptions,
) => Publisher;
