import { phone } from '../../../../phone/ports/phone.ts';
import type { PromptSettings } from '../../../models/promptFormats.ts';
import { TurnChatService } from './TurnChatService.ts';

/** Compiled models, in ".pte" files. */
export class VeyraExecutorchChatService extends TurnChatService {
  constructor(formattedModelSettings: PromptSettings) {
    super(formattedModelSettings, phone.Executorch);
  }

  async regenLastMessage(): Promise<void> {
    throw new Error('not implemented');
  }

  async continueLastMessage(): Promise<void> {
    throw new Error('Method not implemented.');
  }

  async infer(): Promise<string> {
    throw new Error('Method not implemented.');
  }

  override onInfer(): void {
    throw new Error('Method not implemented');
  }
}
