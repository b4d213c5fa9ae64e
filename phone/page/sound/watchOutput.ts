/**
 * Calls `onGone` when the audio output is removed, such as headphones. Browsers list their outputs only for pages that may
 * use the microphone.
 */
export async function watchOutput(onGone: () => void): Promise<void> {
  const { mediaDevices, permissions } = navigator;
  let used: string | undefined;
  const look = async () => {
    const outputs = (await mediaDevices.enumerateDevices()).filter(({ kind }) => kind === 'audiooutput');
    const isGone = used && !outputs.some(({ groupId }) => groupId === used);
    used = outputs.find(({ deviceId }) => deviceId === 'default')?.groupId;
    if (isGone) onGone();
  };
  mediaDevices.addEventListener('devicechange', look);
  await look();
  const microphone = await permissions.query({ name: 'microphone' });
  microphone.addEventListener('change', look);
}
