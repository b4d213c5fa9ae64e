// Turns off the library's telemetry. It reads this variable when it is loaded.
process.env.ORT_DISABLE_TELEMETRY = '1';

/** Call this before loading a model. */
export function requireOnnxRuntime(): void {
  const { platform, arch } = process;
  if (platform === 'darwin' && arch === 'x64') throw new Error("This doesn't work on Macs with an Intel processor.");
}
