/*
 * Builds tiny ONNX networks whose arithmetic can be repeated by hand, and packs them with
 * tokenizer files into a model folder. The encoder turns each token into WIDTH sines, the unet
 * averages them over the words and reduces them to DEPTH numbers for a cell, and the decoder mixes
 * these into three colours. All three networks are put together by one builder, where each step
 * returns the name that later steps take as input. The form decides the number types and whether a
 * second encoder is added.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import {
  type Attribute,
  FLOAT,
  INT32,
  INT64,
  node,
  onnxFile,
  type Piece,
  tensor,
  value,
} from '../../phone/device/onnx/onnxFile.ts';

/**
 * The number of this type in ONNX. It is used only at the borders of a network; the arithmetic
 * between them has 32 bits.
 */
const FLOAT16 = 10;

/** Differences between published models. */
export interface ImageModelForm {
  /** Uses 16-bit floats. */
  isHalf?: boolean;
  /** Has two text encoders. */
  isLarge?: boolean;
}

/** Numbers for each token, and colours of a painted cell. */
export const WIDTH = 8;
export const DEPTH = 4;

/** Each letter is a token. "r</w>" is the last letter of a word. */
const LETTERS = 'abcdefghijklmnopqrstuvwxyz,';
/**
 * The place in this list is the id: "!" is 0, the start 1, the end 2, "a" 3 and "a</w>" 30.
 * Another order would change the ids in the vocabulary and the results of the encoders.
 */
const TOKENS = [
  '!',
  '<|startoftext|>',
  '<|endoftext|>',
  ...LETTERS,
  ...Array.from(LETTERS, (letter) => `${letter}</w>`),
];
export const tokenId = (token: string) => TOKENS.indexOf(token);
export const START = tokenId('<|startoftext|>');
export const END = tokenId('<|endoftext|>');

/** What the encoder makes of a token, besides the factor for each of the numbers. */
export const factorOf = (place: number) => (place + 1) / 64;
/** The decoder's factors from the numbers of a cell to red, green and blue. */
export const MIX = [1, 0, 0, 0.25, 0, 1, 0, 0.25, 0, 0, 1, 0.25].map((share) => share / 32);

/**
 * Collects the parts of one network until they are written as a file.
 */
class SmallNetwork {
  private readonly nodes: Piece[] = [];
  private readonly constants: Piece[] = [];
  private readonly inputs: Piece[] = [];
  private readonly outputs: Piece[] = [];
  private made = 0;

  constructor(private readonly float: number) {}

  /**
   * Returns the name of a copy in 32-bit floats, not the input's own name. So later steps can mix
   * ids, times and 16-bit numbers freely.
   */
  input(name: string, dims: (string | number)[], type = this.float): string {
    this.inputs.push(value(name, type, dims));
    return this.do('Cast', [name], { to: { int: FLOAT } });
  }

  output(name: string, from: string, dims: (string | number)[]): void {
    this.nodes.push(node('Cast', [from], [name], { to: { int: this.float } }));
    this.outputs.push(value(name, this.float, dims));
  }

  /**
   * ONNX needs nodes in an order where inputs are made before they are used. This holds because a
   * caller learns a name only after its node was added.
   */
  do(operation: string, inputs: string[], attributes?: Record<string, Attribute>): string {
    const name = `v${this.made++}`;
    this.nodes.push(node(operation, inputs, [name], attributes));
    return name;
  }

  floats(data: number[], dims = [data.length]): string {
    return this.constant(FLOAT, dims, data);
  }

  whole(...data: number[]): string {
    return this.constant(INT64, [data.length], data);
  }

  /**
   * The averaged axes disappear: [batch, sequence, 8] over axis 1 becomes [batch, 8].
   */
  mean(from: string, ...axes: number[]): string {
    return this.do('ReduceMean', [from], { axes: { ints: axes }, keepdims: { int: 0 } });
  }

  file(): Uint8Array {
    const { nodes, constants, inputs, outputs } = this;
    return onnxFile({ nodes, constants, inputs, outputs });
  }

  private constant(type: number, dims: number[], data: number[]): string {
    const name = `c${this.made++}`;
    this.constants.push(tensor(name, type, dims, data));
    return name;
  }
}

const PICTURE = ['batch', 'channels', 'height', 'width'];

function textEncoder({ isHalf, isLarge }: ImageModelForm, filling: number, isSecond: boolean): Uint8Array {
  const network = new SmallNetwork(isHalf ? FLOAT16 : FLOAT);
  const ids = network.input('input_ids', ['batch', 'sequence'], isHalf ? INT32 : INT64);
  // The padding token becomes 0 and so does its sine. It adds nothing to the sum over the words,
  // but still counts as a word in the mean. With END as padding, "a" becomes 3 - 2 = 1, and its
  // first number is sin(1/64).
  const apart = network.do('Sub', [ids, network.floats([filling])]);
  // The new last axis lets each token be multiplied by all eight factors.
  const column = network.do('Unsqueeze', [apart, network.whole(2)]);
  const factors = network.floats(Array.from({ length: WIDTH }, (_, place) => factorOf(place)));
  const felt = network.do('Sin', [network.do('Mul', [column, factors])]);
  const words = ['batch', 'sequence', WIDTH];
  // Each output of a large model has its own factor, so reading the wrong one changes the picture.
  const times = (factor: number) => network.do('Mul', [felt, network.floats([factor])]);
  // Only one of these files must be used.
  network.output('last_hidden_state', isLarge ? times(5) : felt, words);
  if (isLarge)
    for (const [i, factor] of [3, 1, 2].entries()) network.output(`hidden_states.${i}`, times(factor), words);
  if (isSecond) network.output('text_embeds', network.mean(felt, 1), ['batch', WIDTH]);
  return network.file();
}

/** Its answer is 0.875 of the picture, what the words wish for each number of a cell, and a little of the time. */
function unet({ isHalf, isLarge }: ImageModelForm): Uint8Array {
  const network = new SmallNetwork(isHalf ? FLOAT16 : FLOAT);
  const width = isLarge ? 2 * WIDTH : WIDTH;
  const sample = network.input('sample', PICTURE);
  const time = network.input('timestep', isHalf ? ['batch'] : [], INT64);
  const words = network.mean(network.input('encoder_hidden_states', ['batch', 'sequence', width]), 1);
  // A table with a row for each number of a word and a column for each number of a cell. Rows 0 to
  // 3 go to the columns 0 to 3, and rows 4 to 7 go nowhere. In a large model rows 8 to 11 are
  // added to the same columns: row 9 has its 1 in column 1, as 9 % 8 = 1.
  const chosen = Array.from({ length: width * DEPTH }, (_, i) => (Math.floor(i / DEPTH) % WIDTH === i % DEPTH ? 1 : 0));
  let wish = network.do('MatMul', [words, network.floats(chosen, [width, DEPTH])]);
  if (isLarge) {
    // Averaging over both axes leaves a single number, which is added to the whole wish. Six size
    // values of 1024 would add 1.
    const whole = network.mean(network.input('text_embeds', ['batch', WIDTH]), 0, 1);
    const size = network.mean(network.input('time_ids', ['batch', 6]), 0, 1);
    wish = network.do('Add', [wish, network.do('Add', [whole, network.do('Div', [size, network.floats([1024])])])]);
  }
  // The two axes of length 1 spread the wish over the full height and width, so all cells of a
  // picture get the same.
  const wished = network.do('Reshape', [wish, network.whole(-1, DEPTH, 1, 1)]);
  // A time of 500 adds 0.1, so a wrong timestep shows in the result.
  const aged = network.do('Add', [wished, network.do('Div', [time, network.floats([5000], [])])]);
  network.output(
    'out_sample',
    network.do('Add', [network.do('Mul', [sample, network.floats([0.875])]), aged]),
    PICTURE,
  );
  return network.file();
}

function decoder({ isHalf }: ImageModelForm): Uint8Array {
  const network = new SmallNetwork(isHalf ? FLOAT16 : FLOAT);
  const latent = network.input('latent_sample', PICTURE);
  // A 1 by 1 kernel mixes each cell by itself. The cell 16, 0, 0, 8 gives red 16/32 + 8/128 =
  // 0.5625, and green and blue 0.0625.
  const mixed = network.do('Conv', [latent, network.floats(MIX, [3, DEPTH, 1, 1])], { kernel_shape: { ints: [1, 1] } });
  // Batch and channels keep their size, and each cell becomes a block of 8 by 8 equal pixels.
  const large = network.do('Resize', [mixed, '', network.floats([1, 1, 8, 8])], { mode: { text: 'nearest' } });
  network.output('sample', large, PICTURE);
  return network.file();
}

/**
 * A Stable Diffusion model so small that a test can work out its pictures, with the names and types of published ones.
 */
export function imageModel(form: ImageModelForm = {}): Record<string, Uint8Array | string> {
  const vocabulary = JSON.stringify(Object.fromEntries(TOKENS.map((token, id) => [token, id])));
  const files = {
    'text_encoder/model.onnx': textEncoder(form, END, false),
    'unet/model.onnx': unet(form),
    'vae_decoder/model.onnx': decoder(form),
    'tokenizer/vocab.json': vocabulary,
    'tokenizer/merges.txt': '#version: 0.2\n',
  };
  if (!form.isLarge) return files;
  return {
    ...files,
    // This version has another padding token.
    'text_encoder_2/model.onnx': textEncoder(form, tokenId('!'), true),
    'tokenizer_2/tokenizer.json': JSON.stringify({ model: { vocab: JSON.parse(vocabulary), merges: [] } }),
    'tokenizer_2/special_tokens_map.json': JSON.stringify({ pad_token: '!' }),
  };
}

export async function writeImageModel(folder: string, form?: ImageModelForm): Promise<void> {
  for (const [path, content] of Object.entries(imageModel(form))) {
    // The names contain subfolders, which must exist before the file is written.
    await mkdir(join(folder, dirname(path)), { recursive: true });
    await writeFile(join(folder, path), content);
  }
}
