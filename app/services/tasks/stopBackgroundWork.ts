import { phone } from '../../../phone/ports/phone.ts';
import { messageOf } from '../utils/errors.ts';

export async function stopBackgroundWork(): Promise<void> {
  try {
    await phone.TaskMgr.killTaskQueueWidget();
    await phone.LlamaCpp.killReplWidget();
  } catch (error) {
    console.error('The background work could not be stopped:', messageOf(error));
  }
}
