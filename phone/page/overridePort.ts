/** A port of the device, with some operations replaced by the page's own. */
export function overridePort<Port extends object>(device: Port, own: Partial<Port>): Port {
  return Object.assign(Object.create(device), own);
}
