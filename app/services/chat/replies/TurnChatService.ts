import type { ChatLoop, ReplyMode } from '../../../../phone/ports/chatLoop.ts';
import type { PromptSettings } from '../../../models/promptFormats.ts';
import type { ChatServiceMessage } from '../ChatService.ts';
import { sizeOf } from '../context/contextRoom.ts';
import { withoutMarks } from '../prompts/promptSettings.ts';
import { NativeChatService } from './NativeChatService.ts';
import { readRefusal, textTooLong, withLessContext } from './textsThatFit.ts';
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
    const mustFit = batch.some(({ role, mayBeCut }) => role === 'user' && !mayBeCut);
    try {
      await this.send(text, grammar, mode, image, mustFit);
    } catch (error) {
      const share = readRefusal(error);
      const shorter = withLessContext(batch, share);
      if (!shorter) throw textTooLong(share);
      await this.sendMessage(shorter);
    }
  }

  override hasInContext(text: string): boolean {
    return super.hasInContext(withoutMarks(text, this.formattedModelSettings));
  }

  async stopGenerating(): Promise<void> {
    return this.command('STOP', 1);
  }

  async sendRawMessage(text: string, grammar: string | null, lines: readonly string[] = []): Promise<void> {
    try {
      await this.send(text, grammar, null, null, lines.length > 0);
    } catch (error) {
      const longest = Math.max(...lines.map(sizeOf));
      const share = (readRefusal(error) * sizeOf(text)) / longest;
      if (share < 1) throw textTooLong(share);
      await this.send(text, grammar);
    }
  }

  protected endLoop(): Promise<void>[] {
    return [this.command('KILL', 1), this.command('###KILL###', 0)];
  }

  protected async send(
    text: string,
    grammar: string | null,
    mode: ReplyMode | null = null,
    image: string | null = null,
    mustFit = false,
  ): Promise<void> {
    // The engine ignores it too, so that the text fits the grammar up to its end.
    this.reply.stopString = grammar ? '' : this.formattedModelSettings.antiprompt;
    await this.loop.repl_send_msg(text, 0, grammar, mode, image, this.run, mustFit);
    this.addToConversation(text);
  }

  private command(text: string, flag: 0 | 1): Promise<void> {
    return this.loop.repl_send_msg(text, flag, null, null, null, this.run);
  }
}
