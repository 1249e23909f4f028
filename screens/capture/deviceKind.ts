/** Some sentences and rules differ between a computer and a tablet. */

export type DeviceKind = 'computer' | 'tablet';

/** One value for each kind: the tables of words are made with it once. */
export function forEachDeviceKind<Value>(
  valueFor: (kind: DeviceKind) => Value,
): Readonly<Record<DeviceKind, Value>> {
  return { tablet: valueFor('tablet'), computer: valueFor('computer') };
}
