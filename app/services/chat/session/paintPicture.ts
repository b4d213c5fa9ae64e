/*
 * Looks for a picture description in a reply, has it painted and moves the result into the chat's
 * own images. It shows progress through the session state, and its result tells three outcomes
 * apart: a path, nothing to paint, or a failure already reported to the user.
 */
import { phone } from '../../../../phone/ports/phone.ts';
import { loadSubsystem } from '../../subsystems.ts';
import { messageOf } from '../../utils/errors.ts';
import type { ChatEngine } from '../turns/ChatEngine.ts';
import { copyChatImage } from './chatImages.ts';
import { imagePromptOf } from './replyMarks.ts';
import type { SessionCore } from './SessionCore.ts';

/** The file of the picture that a reply describes. Undefined when it asks for none, null when painting failed. */
export async function paintPicture(
  core: SessionCore,
  engine: ChatEngine,
  text: string,
): Promise<string | null | undefined> {
  // An empty description counts as none, and the image subsystem is loaded only when there are
  // both a description and a model.
  const prompt = imagePromptOf(text);
  const sdModel = core.params.character.imgGenSettings?.sdModel;
  const painter = prompt && sdModel && (await loadSubsystem('ImageGenService'));
  if (!painter) return undefined;
  core.set({ inProgressImage: 'blur.jpg', imageStatus: 'Starting image generation...' });
  // It needs the engine's memory.
  engine.unloadChat();
  try {
    const settings = await painter.getSDModelSettings(sdModel);
    const file = await painter.generateImage(sdModel, prompt, settings, (imageStatus) => core.set({ imageStatus }));
    const imgPath = await copyChatImage(file);
    // The painter's file may go only after the copy exists, as `imgPath` names the copy.
    await phone.files.delete(file);
    return imgPath;
  } catch (error) {
    core.alert('Error generating image', error);
    if (/veyra cloud/i.test(messageOf(error))) await core.request({ kind: 'open', screen: 'VeyraCloudScreen' });
    return null;
  }
}
