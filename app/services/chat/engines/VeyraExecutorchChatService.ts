import { phone } from '../../../../phone/ports/phone.ts';
import type { PromptSettings } from '../../../models/promptFormats.ts';
import type { ChatServiceMessage } from '../ChatService.ts';
import { NativeChatService } from './NativeChatService.ts';
import { formatBatch } from './turnFormat.ts';

/** Compiled models, files ending in ".pte". */
export class VeyraExecutorchChatService extends NativeChatService {
  constructor(formattedModelSettings: PromptSettings) {
    super(formattedModelSettings, phone.Executorch);
  }

  async sendMessage(batch: ChatServiceMessage[]): Promise<void> {
    if (!batch.length) return phone.Executorch.repl_send_msg('', 0, null, null, null, this.run);
    const { text, grammar, mode, image } = formatBatch(batch, this.formattedModelSettings);
    return phone.Executorch.repl_send_msg(text, 0, grammar, mode, image, this.run);
  }

  async regenLastMessage(): Promise<void> {
    throw new Error('not implemented');
  }

  async continueLastMessage(): Promise<void> {
    throw new Error('Method not implemented.');
  }

  async stopGenerating(): Promise<void> {
    return this.command('STOP', 1);
  }

  async sendRawMessage(text: string, grammar: string | null): Promise<void> {
    return phone.Executorch.repl_send_msg(text, 0, grammar, null, null, this.run);
  }

  async infer(): Promise<string> {
    throw new Error('Method not implemented.');
  }

  override onInfer(): void {
    throw new Error('Method not implemented');
  }

  protected endLoop(): Promise<void>[] {
    return [this.command('KILL', 1), this.command('###KILL###', 0)];
  }

  private command(text: string, flag: 0 | 1): Promise<void> {
    return phone.Executorch.repl_send_msg(text, flag, null, null, null, this.run);
  }
}
