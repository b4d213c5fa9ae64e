import { t } from '../../i18n/translation.ts';
import type { SDModel } from '../../models/SDModels.ts';
import { isAdultTag, showsAdultContent } from '../characters/safeguard/adultContent.ts';
import { isMinor, tellsOfMinor } from '../characters/safeguard/minors.ts';
import { plainWords } from '../characters/safeguard/minorWords.ts';
import type { PaintOrder } from './PaintOrder.ts';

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
/** Where these are unwanted, people are painted without them. */
const CLOTHES =
  /\b(?:cloth(?:es|ed|ing)?|(?:un)?dress(?:ed|es)?|outfits?|uniforms?|garments?|shirts?|trousers|pants|skirts?|sfw|safe for work|wholesome)\b/gi;

/** What a web UI's template says of it. */
const UNWANTED = /"negative_?prompt"\s*:\s*"(?:[^"\\]|\\.)*"/gi;

const CLOTHED = 'safe for work, wholesome, fully clothed';
const GROWN_UP = 'child, teenager, underage';

/** A model that was made for adults, by its tags or by the name that its file bears. */
export const isModelForAdults = ({ tags = [], name = '', apiModelName = '' }: Partial<SDModel>): boolean =>
  [...tags, name, apiModelName].some(isAdultTag);

/**
 * The order as it may be painted. Whoever is under 18 is never painted by a model for adults, and by all others with
 * terms that no setting takes away. They come first, where models heed them most.
 */
export async function protectMinors(order: PaintOrder): Promise<PaintOrder> {
  const { model, prompt, settings, characters } = order;
  const isAdultModel = isModelForAdults(model);
  if (isAdultModel && !(await showsAdultContent())) {
    throw new Error(t('This image model is made for adults. It only paints while "Show NSFW Content" is on.'));
  }
  const avoiding = (terms: string, others: string) => ({
    ...settings,
    negativePrompt: others.trim() ? `${terms}, ${others}` : terms,
  });
  // A web UI's template may say more than the prompt.
  const template = settings.apiBody ?? '';
  const asked = `${prompt}\n${template.replace(UNWANTED, '')}`;
  if (!characters.some(isMinor) && !tellsOfMinor(asked)) {
    return isAdultModel ? { ...order, settings: avoiding(GROWN_UP, settings.negativePrompt) } : order;
  }
  if (isAdultModel) {
    throw new Error(t('This image model is made for adults and paints nobody under 18. Choose another image model.'));
  }
  if (IS_EXPLICIT.test(plainWords(asked))) {
    throw new Error(t('Nobody under 18 is painted like this. Change what the picture shows.'));
  }
  return {
    ...order,
    prompt: `${CLOTHED}, ${prompt}`,
    settings: {
      ...avoiding(EXPLICIT.join(', '), settings.negativePrompt.replace(CLOTHES, '')),
      apiBody: template.replace(UNWANTED, (field) => field.replace(CLOTHES, '')),
    },
  };
}
