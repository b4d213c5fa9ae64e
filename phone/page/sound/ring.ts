/** Two short notes, then silence. */
const NOTES = [880, 1175];
const NOTE_SECONDS = 0.16;
const ROUND_SECONDS = 1.6;
const LOUDNESS = 0.35;

/** Rings until the returned function is called. A browser that blocks sound starts it with the user's next press. */
export function ring(): () => void {
  if (typeof AudioContext === 'undefined') return () => {};
  const context = new AudioContext();
  const source = context.createBufferSource();
  source.buffer = drawRound(context);
  source.loop = true;
  source.connect(context.destination);
  source.start();
  const resume = () => void context.resume();
  addEventListener('pointerdown', resume);
  addEventListener('keydown', resume);
  return () => {
    removeEventListener('pointerdown', resume);
    removeEventListener('keydown', resume);
    void context.close();
  };
}

function drawRound(context: AudioContext): AudioBuffer {
  const rate = context.sampleRate;
  const round = context.createBuffer(1, rate * ROUND_SECONDS, rate);
  const samples = round.getChannelData(0);
  const length = Math.floor(rate * NOTE_SECONDS);
  for (const [index, pitch] of NOTES.entries()) {
    for (let at = 0; at < length; at++) {
      // Each note swells and fades: it would click otherwise.
      const swell = Math.sin((Math.PI * at) / length);
      samples[index * length + at] = LOUDNESS * swell * Math.sin((2 * Math.PI * pitch * at) / rate);
    }
  }
  return round;
}
