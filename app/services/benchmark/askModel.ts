import type { ChatService, ReplStats } from '../chat/ChatService.ts';

/** Maximum time between two events of the engine. Enough for large models on slow disks. */
const TIMEOUT_MS = 5 * 60_000;

interface Answer extends Pick<ReplStats, 'prefillTps' | 'decodeTps'> {
  response: string;
}

/** Sends one prompt to an engine that is still loading. Returns the reply and its speeds. */
export function askModel(service: ChatService, prompt: string, onAsked: () => void): Promise<Answer> {
  let timeout: ReturnType<typeof setTimeout> | undefined;
  const answer = new Promise<Answer>((resolve, reject) => {
    let isAsked = false;
    let response = '';
    const restartTimeout = () => {
      clearTimeout(timeout);
      timeout = setTimeout(() => reject(new Error('The model does not answer any more.')), TIMEOUT_MS);
    };
    restartTimeout();
    service.onProgress(restartTimeout);
    service.onError((message) => reject(new Error(message)));
    service.onReady(() => {
      if (isAsked) return;
      isAsked = true;
      onAsked();
      service.sendMessage([{ role: 'user', msg: prompt, grammar: null, imgPath: null }]).catch(reject);
    });
    service.onMessage((fullText) => {
      response = fullText;
      restartTimeout();
    });
    // Earlier statistics are about loading.
    service.onStats(({ prefillTps, decodeTps }) => {
      if (isAsked) resolve({ prefillTps, decodeTps, response });
    });
  });
  return answer.finally(() => clearTimeout(timeout));
}
