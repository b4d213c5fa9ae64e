/*
 * Flattens a batch of chat turns into one string, sends it to the LiteRT-LM engine with the
 * batch's image, then passes that string to the conversation. Regenerating, continuing, stopping
 * and inferring reject with an error.
 */
import { phone } from '../../../../phone/ports/phone.ts';
import type { PromptSettings } from '../../../models/promptFormats.ts';
import type { ChatServiceMessage } from '../ChatService.ts';
import { NativeChatService } from './NativeChatService.ts';
import { imageOfBatch } from './turnFormat.ts';

/** Turns as plain text: this engine formats them itself. */
function plainText(batch: ChatServiceMessage[]): string {
  // Context goes before all text gathered so far, even when its turn comes later: user "Hi", then
  // context "rain" gives "[Context: rain]", a blank line and "Hi".
  let text = '';
  for (const { role, msg } of batch) {
    if (role === 'user') text += msg.trim();
    else if (role === 'context') text = `[Context: ${msg.trim()}]\n\n${text}`;
    else console.warn(`LiteRT-LM takes no "${role}" turns.`);
  }
  return text;
}

/** Models in ".litertlm" files. */
export class VeyraLiteRTLMChatService extends NativeChatService {
  constructor(formattedModelSettings: PromptSettings) {
    super(formattedModelSettings, phone.LiteRtLm);
  }

  async sendMessage(batch: ChatServiceMessage[]): Promise<void> {
    if (!batch.length) throw new Error('LiteLT-LM does not support "continue" messages.');
    const text = plainText(batch);
    await phone.LiteRtLm.repl_send_msg(text, imageOfBatch(batch), this.run);
    // Reached only once the send has resolved, so a rejected send adds nothing here.
    this.addToConversation(text);
  }

  async regenLastMessage(): Promise<void> {
    throw new Error('Regenerate is not supported in LiteRT-LM yet.');
  }

  async continueLastMessage(): Promise<void> {
    throw new Error('Continue is not supported in LiteRT-LM yet.');
  }

  async stopGenerating(): Promise<void> {
    throw new Error('Stop generating is not supported in LiteRT-LM yet.');
  }

  /**
   * Skips plainText and addToConversation: the text goes out untrimmed and isn't added here.
   */
  async sendRawMessage(text: string): Promise<void> {
    return phone.LiteRtLm.repl_send_msg(text, null, this.run);
  }

  async infer(): Promise<string> {
    throw new Error('Infer is not implemented for LiteRT-LM yet.');
  }

  /**
   * Returns the promise without awaiting it, so waiting and failures are left to the caller.
   */
  protected endLoop(): Promise<void>[] {
    return [phone.LiteRtLm.repl_send_msg('###KILL###', null, this.run)];
  }
}
