/** A small but real network that upscales four times, in the file format of the app's upscalers. */
import { readFileSync } from 'node:fs';

interface SourceLayer {
  name: string;
  class_name: string;
  config: { kernel_size?: [number, number] };
  /**
   * The outer list has an entry for each use of the layer, then come its inputs, each starting
   * with the name of the source layer. `sourcesOf` reads the first entry alone.
   */
  inbound_nodes: [string][][];
}

const SOURCE = 'node_modules/@upscalerjs/esrgan-slim/models/x4';

function readSource() {
  const { modelTopology, weightsManifest } = JSON.parse(readFileSync(`${SOURCE}/model.json`, 'utf8'));
  const content = readFileSync(`${SOURCE}/group1-shard1of1.bin`);
  const weights = new Map<string, { shape: number[]; data: Float32Array }>();
  // A Buffer can be a view into a larger ArrayBuffer, so reading starts at its offset. The weights
  // lie one after another in the order of the manifest; a [3, 3, 3, 16] kernel takes 4 * 432 =
  // 1728 bytes.
  let at = content.byteOffset;
  for (const { name, shape } of weightsManifest[0].weights as { name: string; shape: number[] }[]) {
    const bytes = 4 * shape.reduce((product, size) => product * size, 1);
    weights.set(name, { shape, data: new Float32Array(content.buffer.slice(at, at + bytes)) });
    at += bytes;
  }
  return { layers: modelTopology.model_config.config.layers as SourceLayer[], weights };
}

/** From [height, width, inputs, outputs] to [outputs, inputs, height, width]. */
function turned({ shape, data }: { shape: number[]; data: Float32Array }): Float32Array {
  const [height = 0, width = 0, inputs = 0, outputs = 0] = shape;
  // `i` counts in the new order, where x runs fastest. For the shape [3, 3, 2, 4], i = 10 means x
  // 1, y 0, input 1, output 0, which is read from ((0 * 3 + 1) * 2 + 1) * 4 + 0 = 12.
  return Float32Array.from(data, (_, i) => {
    const x = i % width;
    const y = Math.floor(i / width) % height;
    const input = Math.floor(i / width / height) % inputs;
    const output = Math.floor(i / width / height / inputs);
    return data[((y * width + x) * inputs + input) * outputs + output] as number;
  });
}

const KINDS: Record<string, [kind: string, settings: string]> = {
  InputLayer: ['Input', ''],
  Activation: ['ReLU', ''],
  Concatenate: ['Concat', '0=0'],
  Add: ['BinaryOp', '0=0'],
  UpSampling2D: ['Interp', '0=1 1=4.0 2=4.0'],
};

export function upscalerModel(): { param: string; bin: Uint8Array } {
  const { layers, weights } = readSource();
  const uses = new Map<string, string[]>();
  const sourcesOf = ({ inbound_nodes: [inputs = []] }: SourceLayer) => inputs.map(([name]) => name);
  // The readers of each layer are collected first, because a layer's row and its copies depend on
  // layers that come later.
  for (const layer of layers) {
    for (const source of sourcesOf(layer)) uses.set(source, [...(uses.get(source) ?? []), layer.name]);
  }
  const rows: string[] = [];
  const bin: Uint8Array[] = [];
  const write = (kind: string, name: string, inputs: string[], outputs: string[], settings: string) =>
    rows.push([kind, name, inputs.length, outputs.length, ...inputs, ...outputs, settings].join(' '));
  // Takes the whole buffer, so the array must own it. `slice` and `Float32Array.from` see to that.
  const bytesOf = ({ buffer }: Float32Array) => new Uint8Array(buffer);
  for (const layer of layers) {
    const { name } = layer;
    const users = uses.get(name) ?? [];
    // A result with several readers is read through a copy for each of them. If `a` feeds `b` and
    // `c`, they read `a_to_b` and `a_to_c`, which the Split row after `a` makes. This condition
    // must match the one for Split.
    const inputs = sourcesOf(layer).map((source) =>
      (uses.get(source) ?? []).length > 1 ? `${source}_to_${name}` : source,
    );
    // A class that isn't in `KINDS` counts as a convolution, and fails below if it has no kernel.
    const [kind, settings] = KINDS[layer.class_name] ?? ['Convolution', ''];
    if (kind === 'Convolution') {
      const kernel = weights.get(`${name}/kernel`) as { shape: number[]; data: Float32Array };
      const [side = 0] = kernel.shape;
      const [count, size] = [kernel.shape[3], kernel.data.length];
      // A [3, 3, 32, 16] kernel gives `0=16 1=3 4=1 5=1 6=4608`. The kernel is taken as square.
      write(kind, name, inputs, [name], `0=${count} 1=${side} 4=${(side - 1) / 2} 5=1 6=${size}`);
      const biases = weights.get(`${name}/bias`)?.data as Float32Array;
      bin.push(new Uint8Array(4), bytesOf(turned(kernel)), bytesOf(biases));
    } else write(kind, name, inputs, [name], settings);
    const copies = users.map((user) => `${name}_to_${user}`);
    if (copies.length > 1) write('Split', `split_${name}`, [name], copies, '');
  }
  return { param: `7767517\n${rows.length} ${rows.length}\n${rows.join('\n')}\n`, bin: Buffer.concat(bin) };
}
