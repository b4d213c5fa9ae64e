// biome-ignore-all lint/correctness/useHookAtTopLevel: "useProgram" belongs to WebGL, not to React.
import type { Camera } from './camera.ts';
import {
  glowFragment,
  labelFragment,
  labelVertex,
  linkFragment,
  linkVertex,
  skyFragment,
  skyVertex,
  sphereFragment,
  sphereVertex,
} from './shaders.ts';

/** Width of the textures with node data. */
const ROW = 64;
/**
 * The glows share the vertex shader of the spheres, which get a `reach` of 1.1 instead.
 */
const GLOW = 7;
/**
 * Number of parts that a curved link is divided into. A straight link has one.
 */
const CURVE = 14;
/** Floats per label: box on the canvas, box in the atlas, opacity. */
export const LABEL = 9;

/**
 * `places` must fill whole texture rows: 70 nodes need 2 rows of 64, so 512 floats. `tints` must
 * not be padded, because its length gives the number of nodes.
 */
export interface GraphData {
  /** x, y, z and time cluster of each node. */
  places: Float32Array;
  /** Red, green, blue and an unused value for each node. */
  tints: Uint8Array;
  /** From, to, offset and rotation of each link, straight ones first. */
  links: Float32Array;
  /**
   * Number of straight links. The curved ones start at this index.
   */
  straight: number;
}

/**
 * Sent with each frame, so a change needs a new `draw` but no upload of node data.
 */
export interface Mood {
  cluster: number;
  /** 0 when all clusters are highlighted, 1 when only `cluster` is. */
  dark: number;
  chosen: number;
  focused: number;
}

/** Start and density of the haze behind the camera's target. */
export const hazeFrom = (distance: number): [number, number] => [distance * 1.2, 1 / (distance * 0.9 + 55)];

/** All WebGL code. A frame takes six draw calls. */
export class Painter {
  /**
   * Content of the uniform block `Scene`: the camera's view, then three groups of four floats
   * starting at 16, 20 and 24. The order must match the block in the shaders.
   */
  private readonly scene = new Float32Array(28);
  private readonly sky: WebGLProgram;
  private readonly spheres: WebGLProgram;
  private readonly glows: WebGLProgram;
  private readonly lines: WebGLProgram;
  private readonly texts: WebGLProgram;
  private readonly linkShape: WebGLVertexArrayObject;
  private readonly curveShape: WebGLVertexArrayObject;
  private readonly labelShape: WebGLVertexArrayObject;
  private readonly labels: WebGLBuffer;
  private readonly nodes: number;
  private readonly rows: number;
  /**
   * Null if the browser lacks the extension. `isReady` then can't ask for the progress and
   * connects the programs at once.
   */
  private readonly progress;
  private isConnected = false;

  /**
   * Starts all programs first, so that they compile while the buffers and textures are created.
   * Textures stay bound to their units: 0 for places, 1 for tints and 2 for the label atlas. Later
   * uploads only select the unit.
   */
  constructor(
    private readonly gl: WebGL2RenderingContext,
    private readonly drawing: GraphData,
    atlasSize: number,
  ) {
    this.progress = gl.getExtension('KHR_parallel_shader_compile');
    this.sky = this.prepare(skyVertex, skyFragment);
    this.spheres = this.prepare(sphereVertex, sphereFragment);
    this.glows = this.prepare(sphereVertex, glowFragment);
    this.lines = this.prepare(linkVertex, linkFragment);
    this.texts = this.prepare(labelVertex, labelFragment);
    this.nodes = drawing.tints.length / 4;
    this.rows = Math.ceil(this.nodes / ROW);
    // This also binds the buffer to the general target, which is why `draw` can update it without
    // binding it again.
    gl.bindBufferBase(gl.UNIFORM_BUFFER, 0, gl.createBuffer());
    gl.bufferData(gl.UNIFORM_BUFFER, this.scene.byteLength, gl.DYNAMIC_DRAW);

    // Each texel is one node, so values must not be blended with their neighbours. The unit stays
    // active, and the upload of the tints below relies on that.
    const table = (unit: number, format: number) => {
      gl.activeTexture(gl.TEXTURE0 + unit);
      gl.bindTexture(gl.TEXTURE_2D, gl.createTexture());
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.NEAREST);
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAG_FILTER, gl.NEAREST);
      gl.texStorage2D(gl.TEXTURE_2D, 1, format, ROW, this.rows);
    };
    table(0, gl.RGBA32F);
    table(1, gl.RGBA8);
    // Padded to whole rows, because the upload covers the full texture.
    const tints = new Uint8Array(ROW * this.rows * 4);
    tints.set(drawing.tints);
    gl.texSubImage2D(gl.TEXTURE_2D, 0, 0, 0, ROW, this.rows, gl.RGBA, gl.UNSIGNED_BYTE, tints);
    gl.activeTexture(gl.TEXTURE2);
    gl.bindTexture(gl.TEXTURE_2D, gl.createTexture());
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR);
    gl.texStorage2D(gl.TEXTURE_2D, 1, gl.RGBA8, atlasSize, atlasSize);

    const links = gl.createBuffer();
    gl.bindBuffer(gl.ARRAY_BUFFER, links);
    gl.bufferData(gl.ARRAY_BUFFER, drawing.links, gl.STATIC_DRAW);
    this.linkShape = this.shape(links, [4]);
    // The same buffer, read from the first curved link on. A link has four floats, so with 10
    // straight links it starts at byte 160.
    this.curveShape = this.shape(links, [4], drawing.straight * 16);
    this.labels = gl.createBuffer();
    this.labelShape = this.shape(this.labels, [4, 4, 1]);
  }

  /** Doesn't wait: programs are compiled in parallel. */
  private prepare(vertex: string, fragment: string): WebGLProgram {
    const { gl } = this;
    const program = gl.createProgram();
    for (const [kind, source] of [
      [gl.VERTEX_SHADER, vertex],
      [gl.FRAGMENT_SHADER, fragment],
    ] as const) {
      const shader = gl.createShader(kind);
      if (!shader) continue;
      gl.shaderSource(shader, source);
      gl.compileShader(shader);
      gl.attachShader(program, shader);
    }
    // Errors aren't queried here, as that would wait for the result. `connect` does it later.
    gl.linkProgram(program);
    return program;
  }

  /** Whether drawing is possible. Other queries would block until the programs are compiled. */
  isReady(): boolean {
    // The first successful call sets up the programs, later ones return immediately. A program
    // that can't be linked throws here.
    if (this.isConnected) return true;
    const { gl, progress } = this;
    const programs = [this.sky, this.spheres, this.glows, this.lines, this.texts];
    const isDone = (program: WebGLProgram) =>
      !progress || gl.getProgramParameter(program, progress.COMPLETION_STATUS_KHR);
    if (!programs.every(isDone)) return false;
    for (const program of programs) this.connect(program);
    // A uniform is set on the program in use, so each program is selected first.
    gl.useProgram(this.spheres);
    gl.uniform1f(gl.getUniformLocation(this.spheres, 'reach'), 1.1);
    gl.useProgram(this.glows);
    gl.uniform1f(gl.getUniformLocation(this.glows, 'reach'), GLOW);
    this.isConnected = true;
    return true;
  }

  private connect(program: WebGLProgram): void {
    const { gl } = this;
    // On a lost context the status says nothing about the shaders, so no error is thrown.
    if (!gl.getProgramParameter(program, gl.LINK_STATUS) && !gl.isContextLost()) {
      const logs = gl.getAttachedShaders(program)?.map((shader) => gl.getShaderInfoLog(shader));
      throw new Error(`The memory graph can't be drawn: ${logs?.join(' ')} ${gl.getProgramInfoLog(program)}`);
    }
    gl.useProgram(program);
    gl.uniformBlockBinding(program, gl.getUniformBlockIndex(program, 'Scene'), 0);
    // The index in this list is the texture unit. WebGL ignores names that a program doesn't use.
    for (const [unit, name] of ['places', 'tints', 'atlas'].entries())
      gl.uniform1i(gl.getUniformLocation(program, name), unit);
  }

  /** Interleaved attributes, one set per instance. */
  private shape(buffer: WebGLBuffer, sizes: number[], start = 0): WebGLVertexArrayObject {
    const { gl } = this;
    const shape = gl.createVertexArray();
    gl.bindVertexArray(shape);
    gl.bindBuffer(gl.ARRAY_BUFFER, buffer);
    // The sizes 4, 4 and 1 give 36 bytes per instance, with the attributes at 0, 16 and 32.
    const stride = sizes.reduce((sum, size) => sum + size) * 4;
    let offset = start;
    for (const [location, size] of sizes.entries()) {
      gl.enableVertexAttribArray(location);
      gl.vertexAttribPointer(location, size, gl.FLOAT, false, stride, offset);
      gl.vertexAttribDivisor(location, 1);
      offset += size * 4;
    }
    gl.bindVertexArray(null);
    return shape;
  }

  /** Uploads `drawing.places`. */
  move(): void {
    // Must be called after `places` changes, since `draw` reads only the texture.
    const { gl, rows, drawing } = this;
    gl.activeTexture(gl.TEXTURE0);
    gl.texSubImage2D(gl.TEXTURE_2D, 0, 0, 0, ROW, rows, gl.RGBA, gl.FLOAT, drawing.places);
  }

  /**
   * Copies a text into its box in the atlas. The premultiplied colours fit the blend function in
   * `draw`.
   */
  write(text: HTMLCanvasElement, x: number, y: number, width: number, height: number): void {
    const { gl } = this;
    gl.activeTexture(gl.TEXTURE2);
    // Only for texts: positions must not be multiplied by their fourth value.
    gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, true);
    gl.texSubImage2D(gl.TEXTURE_2D, 0, x, y, width, height, gl.RGBA, gl.UNSIGNED_BYTE, text);
    gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, false);
  }

  /**
   * Call it only after `isReady` has returned true. The order matters: the sky fills the
   * background, the spheres write depth, links and glows are blended behind or in front of them,
   * and labels cover everything.
   */
  draw(camera: Camera, mood: Mood, labels: Float32Array, labelCount: number): void {
    const { gl, drawing, nodes } = this;
    const { width, height, focus, lift, distance } = camera;
    // Canvas pixels per unit of the camera's height.
    const scale = gl.drawingBufferHeight / height;
    this.scene.set(camera.view);
    this.scene.set([(2 * focus) / width, (2 * focus) / height, (2 * lift) / height, focus * scale], 16);
    this.scene.set([mood.cluster, mood.dark, ...hazeFrom(distance)], 20);
    this.scene.set([mood.chosen, mood.focused, width, height], 24);
    gl.bufferSubData(gl.UNIFORM_BUFFER, 0, this.scene);
    gl.viewport(0, 0, gl.drawingBufferWidth, gl.drawingBufferHeight);
    // The previous frame turned depth writes off, and without them `clear` would leave the old
    // depths in place.
    gl.depthMask(true);
    gl.clear(gl.COLOR_BUFFER_BIT | gl.DEPTH_BUFFER_BIT);

    gl.disable(gl.BLEND);
    gl.disable(gl.DEPTH_TEST);
    this.instances(this.sky, null, 4, 1);

    gl.enable(gl.DEPTH_TEST);
    // Turns alpha into covered samples, so that the spheres don't have to be sorted as for
    // blending.
    gl.enable(gl.SAMPLE_ALPHA_TO_COVERAGE);
    this.instances(this.spheres, null, 4, nodes);

    gl.disable(gl.SAMPLE_ALPHA_TO_COVERAGE);
    // Spheres still hide what's behind them, but transparent shapes don't hide each other.
    gl.depthMask(false);
    gl.enable(gl.BLEND);
    gl.blendFunc(gl.ONE, gl.ONE_MINUS_SRC_ALPHA);
    this.ribbons(this.linkShape, 1, drawing.straight);
    this.ribbons(this.curveShape, CURVE, drawing.links.length / 4 - drawing.straight);
    this.instances(this.glows, null, 4, nodes);

    gl.disable(gl.DEPTH_TEST);
    gl.bindBuffer(gl.ARRAY_BUFFER, this.labels);
    // Only the first `labelCount` labels are uploaded; the array may be longer.
    gl.bufferData(gl.ARRAY_BUFFER, labels, gl.DYNAMIC_DRAW, 0, labelCount * LABEL);
    this.instances(this.texts, this.labelShape, 4, labelCount);
  }

  /**
   * Two corners at each cut of the strip: 4 for a straight link, 30 for one with 14 parts.
   */
  private ribbons(shape: WebGLVertexArrayObject, parts: number, count: number): void {
    const { gl, lines } = this;
    gl.useProgram(lines);
    gl.uniform1i(gl.getUniformLocation(lines, 'parts'), parts);
    this.instances(lines, shape, parts * 2 + 2, count);
  }

  private instances(program: WebGLProgram, shape: WebGLVertexArrayObject | null, corners: number, count: number): void {
    // For example, a graph without curved links.
    if (!count) return;
    const { gl } = this;
    gl.useProgram(program);
    gl.bindVertexArray(shape);
    gl.drawArraysInstanced(gl.TRIANGLE_STRIP, 0, corners, count);
  }
}
