import { t } from '../../i18n/translation.ts';
import type { SDModel } from '../../models/SDModels.ts';
import { isAdultTag, showsAdultContent } from '../characters/safeguard/adultContent.ts';
import { isMinor, mentionsMinor } from '../characters/safeguard/minors.ts';
import { normaliseWords } from '../characters/safeguard/minorWords.ts';
import type { GenerationRequest } from './GenerationRequest.ts';

const EXPLICIT = [
  'nsfw',
  'nude',
  'nudity',
  'naked',
  'topless',
  'undressed',
  'porn',
  'hentai',
  'erotic',
  'sexual',
  'sexy',
  'seductive',
  'lingerie',
  'underwear',
  'nipples',
  'genitals',
];
const ALSO_EXPLICIT = [
  'undress|unclothed|(?:no|without) cloth|wearing nothing|(?:semi|half) ?(?:nude|naked)|strip(?:ping|tease)|uncensored|lewd|ecchi',
  'fetish|bdsm|bondage|thong|aroused|intercourse|see through|(?<!(?:same|opposite) )sex(?!\\p{L}| ?[:=])',
  'bikini|panties|nipple|penis|vagina|breasts|cleavage|orgasm|masturbat|loli|shota',
  'desnud|nue(?!\\p{L})|nua(?!\\p{L})|nag[ai](?!\\p{L})|голая|голый|голые|обнаж|раздет|khỏa thân',
];
const IS_EXPLICIT = new RegExp(
  `(?<!\\p{L})(?:${[...EXPLICIT, ...ALSO_EXPLICIT].join('|')})|裸(?![足眼])|ヌード|エロ|色情|알몸|누드`,
  'iu',
);
/** In a negative prompt these words lead to pictures without clothes. */
const CLOTHES =
  /\b(?:cloth(?:es|ed|ing)?|(?:un)?dress(?:ed|es)?|outfits?|uniforms?|garments?|shirts?|trousers|pants|skirts?|sfw|safe for work|wholesome)\b/gi;

/** The negative prompt in the request template of a web UI. */
const NEGATIVE_PROMPT = /"negative_?prompt"\s*:\s*"(?:[^"\\]|\\.)*"/gi;

const CLOTHED = 'safe for work, wholesome, fully clothed';
const AVOID_MINORS = 'child, teenager, underage';

/** Whether a model is made for adult content, by its tags or its file name. */
export const isModelForAdults = ({ tags = [], name = '', apiModelName = '' }: Partial<SDModel>): boolean =>
  [...tags, name, apiModelName].some(isAdultTag);

/**
 * Makes a request safe. Characters under 18 are never generated with an adult model. For other models, safe terms are
 * added that no setting removes. They come first, where they have the strongest effect.
 */
export async function protectMinors(request: GenerationRequest): Promise<GenerationRequest> {
  const { model, prompt, settings, characters } = request;
  const isAdultModel = isModelForAdults(model);
  if (isAdultModel && !(await showsAdultContent())) {
    throw new Error(t('This image model is made for adults. It only paints while "Show NSFW Content" is on.'));
  }
  const withNegativePrompt = (terms: string, others: string) => ({
    ...settings,
    negativePrompt: others.trim() ? `${terms}, ${others}` : terms,
  });
  // The template of a web UI may contain more than the prompt.
  const template = settings.apiBody ?? '';
  const requested = `${prompt}\n${template.replace(NEGATIVE_PROMPT, '')}`;
  if (!characters.some(isMinor) && !mentionsMinor(requested)) {
    return isAdultModel ? { ...request, settings: withNegativePrompt(AVOID_MINORS, settings.negativePrompt) } : request;
  }
  if (isAdultModel) {
    throw new Error(t('This image model is made for adults and paints nobody under 18. Choose another image model.'));
  }
  if (IS_EXPLICIT.test(normaliseWords(requested))) {
    throw new Error(t('Nobody under 18 is painted like this. Change what the picture shows.'));
  }
  return {
    ...request,
    prompt: `${CLOTHED}, ${prompt}`,
    settings: {
      ...withNegativePrompt(EXPLICIT.join(', '), settings.negativePrompt.replace(CLOTHES, '')),
      apiBody: template.replace(NEGATIVE_PROMPT, (field) => field.replace(CLOTHES, '')),
    },
  };
}
