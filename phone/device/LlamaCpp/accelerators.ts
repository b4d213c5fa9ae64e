/** Apple's graphics processors need no choice: the engine always uses them. */
export const ACCELERATORS = process.arch === 'x64' && process.platform !== 'darwin' ? ['vulkan'] : [];
