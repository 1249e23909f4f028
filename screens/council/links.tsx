/** Links to the maker's own pages, and to the stores that offer the application. */
import type { ReactElement, ReactNode } from 'react';
import { SETTINGS } from '../../protocol/settings.ts';
import { desktopBridge } from '../device/desktop.ts';
import { tabletBridge } from '../device/tablet.ts';
import { OutsideLink } from '../kit/buttons/OutsideLink.tsx';

export type MakersLink = { name: string; address: string };
export const PRIVACY_POLICY_LINK: MakersLink = {
  name: 'Privacy policy',
  address: SETTINGS.privacyUrl,
};
export const TERMS_OF_USE_LINK: MakersLink = { name: 'Terms of use', address: SETTINGS.termsUrl };
export const HELP_LINK: MakersLink = { name: 'Help', address: SETTINGS.helpUrl };

export type Store = 'appStore' | 'play' | 'microsoftStore';

/** A store's address is empty while the application isn't there. */
export const STORE_LINKS: Readonly<Record<Store, MakersLink>> = {
  appStore: { name: 'the App Store', address: SETTINGS.appStoreUrl },
  play: { name: 'the Play Store', address: SETTINGS.playStoreUrl },
  microsoftStore: { name: 'the Microsoft Store', address: SETTINGS.microsoftStoreUrl },
};

/** The store that updates this installation, or null. */
export function whichStore(): Store | null {
  const desktop = desktopBridge();
  if (desktop) return desktop.storePackage ? 'microsoftStore' : null;
  const tablet = tabletBridge();
  if (!tablet) return null;
  return tablet.platform === 'ios' ? 'appStore' : 'play';
}

export function StoreLink({ store }: { store: Store }): ReactElement {
  const { name, address } = STORE_LINKS[store];
  return address ? <OutsideLink address={address}>{name}</OutsideLink> : <>{name}</>;
}

/** Follows a sentence about an update, and says where it comes from. */
export function UpdateFromStoreWords({ store }: { store: Store }): ReactElement | null {
  const link = <StoreLink store={store} />;
  if (store === 'microsoftStore') return <> Windows updates it from {link}.</>;
  return STORE_LINKS[store].address ? <> Update it from {link}.</> : null;
}

export function DownloadLink({ children }: { children: ReactNode }): ReactElement {
  return <OutsideLink address={SETTINGS.downloadUrl}>{children}</OutsideLink>;
}
