/** Texts by name that outlive the page. Each operation fails when the device refuses it. */
import { type TextStore, tabletBridge } from '../tablet.ts';

/**
 * Each operation looks at the storage itself, as a browser that blocks a site's data throws as soon
 * as that is done.
 */
const PAGE_STORE: TextStore = {
  read: async (name) => window.localStorage.getItem(name),
  keep: async (name, text) => window.localStorage.setItem(name, text),
  forget: async (name) => window.localStorage.removeItem(name),
};

export function preferences(): TextStore {
  return tabletBridge()?.preferences ?? PAGE_STORE;
}
