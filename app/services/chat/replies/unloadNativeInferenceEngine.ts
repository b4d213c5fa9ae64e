import { phone } from '../../../../phone/ports/phone.ts';

/** Ends the chat loop of each engine that was started last, and frees its model. */
export async function unloadNativeInferenceEngine(): Promise<void> {
  for (const module of [phone.LlamaCpp, phone.Executorch]) {
    await module.repl_send_msg('KILL', 1, null, null, null);
    await module.repl_send_msg('###KILL###', 0, null, null, null);
  }
}
