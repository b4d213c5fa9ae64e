/** The hardware that the user can choose. On Apple's processors the engine always uses the graphics processor. */
export const ACCELERATORS = process.arch === 'x64' && process.platform !== 'darwin' ? ['vulkan'] : [];
