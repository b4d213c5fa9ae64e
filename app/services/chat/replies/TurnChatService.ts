import type { ChatLoop } from '../../../../phone/ports/chatLoop.ts';
import type { PromptSettings } from '../../../models/promptFormats.ts';
import type { ChatServiceMessage } from '../ChatService.ts';
import { withoutMarks } from '../prompts/promptSettings.ts';
import { NativeChatService } from './NativeChatService.ts';
import { formatBatch } from './turnFormat.ts';

/** Engines that get their turns as text in the model's prompt format. */
export abstract class TurnChatService extends NativeChatService {
  constructor(
    formattedModelSettings: PromptSettings,
    private readonly loop: ChatLoop,
  ) {
    super(formattedModelSettings, loop);
  }

  async sendMessage(batch: ChatServiceMessage[]): Promise<void> {
    if (!batch.length) return this.send('', null);
    const { text, grammar, mode, image } = formatBatch(batch, this.formattedModelSettings);
    return this.send(text, grammar, mode, image);
  }

  override hasInContext(text: string): boolean {
    return super.hasInContext(withoutMarks(text, this.formattedModelSettings));
  }

  async stopGenerating(): Promise<void> {
    return this.command('STOP', 1);
  }

  async sendRawMessage(text: string, grammar: string | null): Promise<void> {
    return this.send(text, grammar);
  }

  protected endLoop(): Promise<void>[] {
    return [this.command('KILL', 1), this.command('###KILL###', 0)];
  }

  /** "REGEN": the text replaces the last reply. */
  protected async send(
    text: string,
    grammar: string | null,
    mode: 'REGEN' | null = null,
    image: string | null = null,
  ): Promise<void> {
    await this.loop.repl_send_msg(text, 0, grammar, mode, image, this.run);
    this.addToConversation(text);
  }

  private command(text: string, flag: 0 | 1): Promise<void> {
    return this.loop.repl_send_msg(text, flag, null, null, null, this.run);
  }
}
