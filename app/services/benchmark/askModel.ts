import type { ChatService, ReplStats } from '../chat/ChatService.ts';

/** Even a large model on a slow disk gives a sign of life within this time. */
const LONGEST_SILENCE_MS = 5 * 60_000;

interface Answer extends Pick<ReplStats, 'prefillTps' | 'decodeTps'> {
  response: string;
}

/** Asks an engine that is still loading one question, and gives the reply with its speeds. */
export function askModel(service: ChatService, prompt: string, onAsked: () => void): Promise<Answer> {
  let silence: ReturnType<typeof setTimeout> | undefined;
  const answer = new Promise<Answer>((resolve, reject) => {
    let isAsked = false;
    let response = '';
    const hear = () => {
      clearTimeout(silence);
      silence = setTimeout(() => reject(new Error('The model does not answer any more.')), LONGEST_SILENCE_MS);
    };
    hear();
    service.onProgress(hear);
    service.onError((message) => reject(new Error(message)));
    service.onReady(() => {
      if (isAsked) return;
      isAsked = true;
      onAsked();
      service.sendMessage([{ role: 'user', msg: prompt, grammar: null, imgPath: null }]).catch(reject);
    });
    service.onMessage((fullText) => {
      response = fullText;
      hear();
    });
    // The first ones are about loading.
    service.onStats(({ prefillTps, decodeTps }) => {
      if (isAsked) resolve({ prefillTps, decodeTps, response });
    });
  });
  return answer.finally(() => clearTimeout(silence));
}
