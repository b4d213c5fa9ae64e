/**
 * Converts samples between 16-bit integers and floats from -1 to 1.
 */
const LOUDEST = 0x7fff;

export function toInt16(samples: Float32Array): Int16Array {
  // Without the limits, 1.2 would become 39320 and wrap around to a negative sample.
  return Int16Array.from(samples, (sample) => Math.max(-1, Math.min(1, sample)) * LOUDEST);
}

export function toFloat32(samples: Int16Array): Float32Array {
  return Float32Array.from(samples, (sample) => sample / (LOUDEST + 1));
}
