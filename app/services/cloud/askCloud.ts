import { phone } from '../../../phone/ports/phone.ts';
import { VEYRA_API_URL } from '../../config/services.ts';
import { errorMessageIn, isWebPage } from '../chat/replies/cloudRequest.ts';
import { Refusal, withAccount } from './withAccount.ts';

interface Question {
  path: string;
  /** Posted as JSON. */
  body?: object;
  /** It is counted, so the cloud must not get it twice. */
  once?: boolean;
  signal?: AbortSignal;
  /** The message of a refusal. `reason`: the cloud's own words. */
  describeRefusal(reason: string, status: number): string;
  signInFirst?: string;
}

/** The JSON with which Veyra Cloud answers the signed-in user. */
export function askCloud<Answer>({
  path,
  body,
  once,
  signal,
  describeRefusal,
  signInFirst,
}: Question): Promise<Answer> {
  return withAccount(async (accessToken) => {
    const answer = await phone.http.request({
      method: body ? 'POST' : 'GET',
      url: VEYRA_API_URL + path,
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${accessToken}` },
      body: body && JSON.stringify(body),
      once,
      signal,
    });
    const { ok, status, statusText } = answer;
    if (!ok) {
      throw new Refusal(status, describeRefusal(errorMessageIn(answer.body) || `${status} ${statusText}`, status));
    }
    if (isWebPage(answer.body)) throw new Error(CLOUD_SENT_PAGE);
    return JSON.parse(answer.body);
  }, signInFirst);
}

/** Such as the page of a hotel's network, or of a service that is being repaired. */
export const CLOUD_SENT_PAGE = 'A web page came back instead of an answer. Please try again later.';
