import { phone } from '../../../phone/ports/phone.ts';
import { VEYRA_API_URL, VEYRA_IMAGES_URL } from '../../config/services.ts';
import { t } from '../../i18n/translation.ts';
import { capitalise } from '../utils/text.ts';

// biome-ignore format: one line
const SIGNS = ['Aries', 'Taurus', 'Gemini', 'Cancer', 'Leo', 'Virgo', 'Libra', 'Scorpio', 'Sagittarius', 'Capricorn', 'Aquarius', 'Pisces'];

/** The horoscope of one sign. */
export interface Horoscope {
  /** "leo" */
  sign: string;
  horoscope: string;
  /** The text for the chat with the astrologer. */
  horoscopeText: string;
}

/** Loads today's horoscopes. */
export async function readHoroscopes(): Promise<Horoscope[]> {
  const answer = await phone.http.request({ url: `${VEYRA_API_URL}/horoscope/get-horoscopes` });
  if (!answer.ok)
    throw new Error(
      t('Error fetching horoscope data. Error: {{error}}', { error: `${answer.status} - ${answer.statusText}` }),
    );
  const answered = JSON.parse(answer.body);
  const horoscopes = Array.isArray(answered) ? answered.filter(isHoroscope) : [];
  if (!horoscopes.length) throw new Error('The answer holds no horoscopes.');
  return horoscopes;
}

const isHoroscope = (one: Partial<Horoscope> | null) =>
  Boolean(one?.sign) && [one?.sign, one?.horoscope, one?.horoscopeText].every((text) => typeof text === 'string');

export const titleOf = ({ sign }: Horoscope) => SIGNS.find((known) => known.toLowerCase() === sign) ?? capitalise(sign);

/** The picture in the app, a moon for each sign. */
export const ownPictureOf = ({ sign }: Horoscope) => `apps/horoscopes/signs/${sign}.webp`;

export const pictureOf = (page: Horoscope) =>
  VEYRA_IMAGES_URL ? `${VEYRA_IMAGES_URL}/images/${encodeURIComponent(page.sign)}.png` : ownPictureOf(page);
