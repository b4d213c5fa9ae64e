/** A port that both halves serve: the page's own operations first, then the device's. */
export function over<Port extends object>(device: Port, own: Partial<Port>): Port {
  return Object.assign(Object.create(device), own);
}
