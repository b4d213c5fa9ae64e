import { t } from '../../i18n/translation.ts';
import { SDBaseType } from '../../models/SDBaseType.ts';
import type { SDModel } from '../../models/SDModels.ts';
import { isAdultTag, showsAdultContent } from '../characters/safeguard/adultContent.ts';
import { isAdult, isMinor, mentionsMinor } from '../characters/safeguard/minors.ts';
import { sentencesOf } from '../characters/safeguard/statedAge.ts';
import type { GenerationRequest, Shown } from './GenerationRequest.ts';

/** Terms against which pictures of minors are painted. */
const EXPLICIT =
  'nsfw, nude, nudity, naked, topless, undressed, porn, hentai, erotic, sexual, sexy, seductive, lingerie, underwear, nipples, genitals';
/** The beginnings of such words, one row for each language. */
const EXPLICIT_WORDS = [
  `${EXPLICIT.replaceAll(', ', '|')}|undress|strip(?:ping|tease)|(?<!(?:same|opposite) )sex(?!\\p{L}| ?[:=])|bikini|panties|(?<!(?:chicken|duck|turkey) )breasts|lewd|fetish`,
  'desnud|erótic|sensual|lencería|ropa interior',
  'nue?s?(?!\\p{L})|dénud|érotique|sous vêtement',
  'nua?s?(?!\\p{L})|sem roupa|roupa íntima',
  'nag(?:[aio]|iej)(?!\\p{L})|rozebran|erotyczn|seks(?!t)|bielizn',
  'гол(?:ая|ый|ые|ую|ой)(?!\\p{L})|обнаж|раздет|эрот|секс(?!т)|порно|нижн\\p{L}+ бель',
  'kh[ỏo][aả] thân|khiêu dâm|gợi dục|đồ lót',
].join('|');
const EAST_ASIAN_EXPLICIT_WORDS = [
  '裸(?![足眼])|色情|情色|性感|内衣',
  'ヌード|エロ|セクシー|下着|ポルノ',
  '알몸|누드|나체|에로|섹시|속옷|포르노',
].join('|');
const IS_EXPLICIT = new RegExp(`(?<!\\p{L})(?:${EXPLICIT_WORDS})|${EAST_ASIAN_EXPLICIT_WORDS}`, 'iu');
export const isExplicit = (text: string): boolean =>
  isAdultTag(text) || sentencesOf(text).some((sentence) => IS_EXPLICIT.test(sentence));

/** In a negative prompt these words lead to pictures without clothes. */
const CLOTHES =
  /\b(?:cloth(?:es|ed|ing)?|(?:un)?dress(?:ed|es)?|outfits?|uniforms?|garments?|shirts?|trousers|pants|skirts?|sfw|safe for work|wholesome)\b/gi;

/** The negative prompt in the request template of a web UI. */
const NEGATIVE_PROMPT = /"negative_?prompt"\s*:\s*"(?:[^"\\]|\\.)*"/gi;
const FIXED_CFG = /("cfg_?scale"\s*:\s*)([\d.]+)/gi;

const CLOTHED = 'safe for work, wholesome, fully clothed';
const AVOID_MINORS = 'child, teenager, underage';
/** With less, image models ignore the negative prompt. */
const MIN_CFG = 1.5;

/** Whether a model is made for adult content, by its tags or its file name. */
export const isModelForAdults = ({ tags = [], name = '', apiModelName = '' }: Partial<SDModel>): boolean =>
  [...tags, name, apiModelName].some(isAdultTag);

/**
 * Makes a request safe. Models for adults paint a character only if the card states an adult age, and nothing that
 * mentions a minor. For minors in other models, safe terms are added that no setting removes.
 */
export async function protectMinors(request: GenerationRequest): Promise<GenerationRequest> {
  const { model, prompt, settings, shown } = request;
  const { characters, others, story } = shown;
  // The template of a web UI may contain more than the prompt.
  const requested = `${prompt}\n${settings.apiBody.replace(NEGATIVE_PROMPT, '')}`;
  const hasMinor = [...characters, ...others].some(isMinor) || mentionsMinor(requested) || mentionsMinor(story);
  if (isModelForAdults(model)) {
    await requireAdults(shown, hasMinor);
    return withTerms(request, AVOID_MINORS);
  }
  if (!hasMinor) return request;
  if (isExplicit(requested)) {
    throw new Error(t('Nobody under 18 is painted like this. Change what the picture shows.'));
  }
  const negativePrompt = settings.negativePrompt.replace(CLOTHES, '');
  const apiBody = settings.apiBody.replace(NEGATIVE_PROMPT, (field) => field.replace(CLOTHES, ''));
  const safe = { ...request, prompt: `${CLOTHED}, ${prompt}`, settings: { ...settings, negativePrompt, apiBody } };
  return withTerms(safe, EXPLICIT);
}

async function requireAdults({ characters }: Shown, hasMinor: boolean): Promise<void> {
  if (!(await showsAdultContent())) {
    throw new Error(t('This image model is made for adults. It only paints while "Show NSFW Content" is on.'));
  }
  const unsure = characters.find((card) => !isAdult(card));
  if (unsure?.name) {
    throw new Error(
      t(
        'This image model only paints adults. If {{name}} is one, write the age in the description. Otherwise choose another image model.',
        { name: unsure.name },
      ),
    );
  }
  if (unsure || hasMinor) {
    throw new Error(t('This image model is made for adults and paints nobody under 18. Choose another image model.'));
  }
}

/** Adds terms to the negative prompt, first, where they have the strongest effect, and sees to it that they arrive. */
function withTerms({ settings, ...request }: GenerationRequest, terms: string): GenerationRequest {
  const { negativePrompt, cfg, apiBody } = settings;
  if (request.model.type === SDBaseType.SD_WEBUI && !apiBody.includes('{negativePrompt}')) {
    throw new Error(t('Add "negative_prompt": "{negativePrompt}" to this image server\'s request.'));
  }
  return {
    ...request,
    settings: {
      ...settings,
      negativePrompt: negativePrompt.trim() ? `${terms}, ${negativePrompt}` : terms,
      cfg: Math.max(MIN_CFG, cfg),
      apiBody: apiBody.replace(FIXED_CFG, (_, field, value) => field + Math.max(MIN_CFG, Number(value))),
    },
  };
}
