/**
 * Tells when what all sounds go to is gone: headphones were pulled out. Browsers name their outputs only to a page that
 * may use the microphone.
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
