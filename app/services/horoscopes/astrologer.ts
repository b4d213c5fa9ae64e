import { character } from '../../models/characters/CHARACTERS.ts';
import type { Character } from '../../models/characters/Character.ts';
import { ChatType } from '../../models/promptFormats.ts';
import type { ChatScreenParams } from '../chat/ChatScreenParams.ts';
import { buildCharacterPrompt } from '../chat/prompts/promptTexts.ts';
import { USER_SETTING_DEFAULTS, UserSettingKey } from '../settings/UserSettingKey.ts';
import type { Horoscope } from './Horoscope.ts';

export const ASTROLOGER_ID = 'horoscope';

const SKY = 'apps/horoscopes/sky.jpg';

/** Creates the astrologer for one chat. She isn't in the list of characters. */
export const buildAstrologer = (greeting: string): Character =>
  character(
    ASTROLOGER_ID,
    'preset',
    { imageName: 'apps/horoscopes/icon.webp', backgroundImageName: SKY, chatBackgroundImage: SKY },
    {
      name: 'Vedoreri',
      tags: [],
      description:
        'Vedoreri is an astrologer with a calm and soothing voice. She listens closely and has an insight for every question about the stars. Her advice stays general: she never predicts particular events, dates or names.',
      first_mes: greeting,
    },
  );

/** Parameters for a chat about a horoscope. */
export function buildAstrologerChat({ sign, horoscopeText }: Horoscope): ChatScreenParams {
  const astrologer = buildAstrologer(
    `Hello {{user}}. I am Vedoreri, your astrologer. I can help you understand your horoscope and how it relates to your life. Hmm... I can see that you are a ${sign}. Let me tell you what the stars have in store for you today.\n    \n${horoscopeText}`,
  );
  return {
    sessionId: `@ch_${crypto.randomUUID()}`,
    promptCacheId: ASTROLOGER_ID,
    prompt: buildCharacterPrompt(astrologer),
    displayPrompt: horoscopeText,
    overrideScene: null,
    defaultInput: null,
    greeting: null,
    chatType: ChatType.PRESET_CHARACTER,
    chatName: astrologer.charCard.data.name,
    character: astrologer,
    referenceIds: [],
    rolePlayId: null,
    non_interactive: false,
    examplePrompts: [
      'Is this a good time to make a drastic change in my life?',
      'What does my love life look like?',
      'Are there any dangers I should be aware of?',
    ],
    temp: USER_SETTING_DEFAULTS[UserSettingKey.TEMP_SETTING],
    dynTempRange: USER_SETTING_DEFAULTS[UserSettingKey.DYN_TEMP_RANGE_SETTING],
    topP: USER_SETTING_DEFAULTS[UserSettingKey.TOP_P_SETTING],
    minP: USER_SETTING_DEFAULTS[UserSettingKey.MIN_P_SETTING],
  };
}
