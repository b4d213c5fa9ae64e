/*
 * Gives chat services one shared emitter and the methods to listen to it. Listeners register
 * through the public methods, while subclasses emit on `events`; a cloud service, for example,
 * emits "message" for each piece and "ready" once the reply is in its conversation.
 */
import { Emitter } from '../../../../phone/ports/events.ts';
import type { ChatService, MessageListener, ReplStats } from '../ChatService.ts';

/** What a chat service tells, and who listens. */
export abstract class ChatServiceEvents
  implements Pick<ChatService, 'onReady' | 'onMessage' | 'onInfer' | 'onProgress' | 'onStats' | 'onError'>
{
  protected readonly events = new Emitter<{
    ready: undefined;
    message: Parameters<MessageListener>;
    infer: string;
    progress: number;
    stats: ReplStats;
    error: string;
  }>();

  onReady(listener: () => void): void {
    this.events.on('ready', listener);
  }

  onMessage(listener: MessageListener): void {
    // An event carries one value, so the listener's arguments travel as a tuple and are spread
    // again here.
    this.events.on('message', (message) => listener(...message));
  }

  onInfer(listener: (piece: string) => void): void {
    this.events.on('infer', listener);
  }

  onProgress(listener: (fraction: number) => void): void {
    this.events.on('progress', listener);
  }

  onStats(listener: (stats: ReplStats) => void): void {
    this.events.on('stats', listener);
  }

  onError(listener: (message: string) => void): void {
    this.events.on('error', listener);
  }
}
