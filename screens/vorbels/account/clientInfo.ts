/** What every request about a session says of the application and the device. */
import { APP_BUILD, APP_VERSION } from '../../../protocol/appVersion.ts';
import { describeThisDevice } from '../../device/describeDevice.ts';
import { desktopBridge } from '../../device/desktop.ts';
import { phonePlatform } from '../../device/tablet.ts';

export type ClientInfo = {
  platform: string;
  appversion: string;
  appbuild: number;
  device: string;
};

export async function describeThisClient(): Promise<ClientInfo> {
  return {
    platform: desktopBridge()?.platform ?? phonePlatform(),
    appversion: APP_VERSION,
    appbuild: APP_BUILD,
    device: await describeThisDevice(),
  };
}
