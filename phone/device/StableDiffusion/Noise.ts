const STATE = 624;
const SHIFT = 397;
/** Random numbers are computed in pairs with this distance. */
const PAIRED = 8;

/**
 * Normally distributed noise. Gives the same numbers as `randn` of PyTorch on a CPU, so that a seed from elsewhere
 * creates the same picture.
 */
export class Noise {
  private readonly state = new Uint32Array(STATE);
  private at = STATE;

  constructor(seed: number) {
    const { state } = this;
    state[0] = seed;
    for (let i = 1; i < STATE; i++) {
      const before = state[i - 1] as number;
      state[i] = Math.imul(before ^ (before >>> 30), 1_812_433_253) + i;
    }
  }

  /** `count` must be a multiple of 16. */
  normal(count: number): Float32Array {
    const numbers = Float32Array.from({ length: count }, () => (this.next() & 0xffffff) / 2 ** 24);
    for (let start = 0; start < count; start += 2 * PAIRED) {
      for (let i = start; i < start + PAIRED; i++) {
        const radius = Math.sqrt(-2 * Math.log(1 - (numbers[i] as number)));
        const angle = 2 * Math.PI * (numbers[i + PAIRED] as number);
        numbers[i] = radius * Math.cos(angle);
        numbers[i + PAIRED] = radius * Math.sin(angle);
      }
    }
    return numbers;
  }

  /** The random number generator MT19937. */
  private next(): number {
    if (this.at === STATE) this.mix();
    let y = this.state[this.at++] as number;
    y ^= y >>> 11;
    y ^= (y << 7) & 0x9d2c5680;
    y ^= (y << 15) & 0xefc60000;
    return (y ^ (y >>> 18)) >>> 0;
  }

  private mix(): void {
    const { state } = this;
    const get = (i: number) => state[i % STATE] as number;
    for (let i = 0; i < STATE; i++) {
      const y = (get(i) & 0x80000000) | (get(i + 1) & 0x7fffffff);
      state[i] = get(i + SHIFT) ^ (y >>> 1) ^ (y & 1 ? 0x9908b0df : 0);
    }
    this.at = 0;
  }
}
