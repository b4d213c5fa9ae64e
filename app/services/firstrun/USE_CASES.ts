import { DOWNLOAD_STORE } from '../../config/services.ts';
import type { MiniAppDefinition } from '../../models/apps/MiniAppDefinition.ts';
import {
  CREATECHARACTER_APP,
  CREATECHARACTERAI_APP,
  DREAM_APP,
  HOROSCOPES_APP,
  IMAGE_UPSCALER_APP,
  LIVE2D_APP,
  LONG_TERM_MEMORY_APP,
  MOBILEVLM_APP,
  PERSONALITYHUB_APP,
  REFERENCES_APP,
  ROLEPLAY_APP,
  SENTIMENTDETECTION_APP,
  STABLEDIFFUSION_APP,
  TASKMANAGER_APP,
  VEYRA_AGENTS_APP,
  VEYRA_CLOUD_APP,
  VEYRA_MCPSUPPORT_APP,
  VOICE_CHAT_APP,
} from '../../models/apps/VEYRA_APPS.ts';
import {
  CLOUD_PROMPT_SETTINGS,
  DEFAULT_PROMPT_SETTINGS,
  GEMMA_PROMPT,
  LLAMA3_PROMPT,
  type PromptSettings,
} from '../../models/promptFormats.ts';

/** What a new user may want of the app. */
export enum UseCaseId {
  BASIC = 'basic',
  ASSISTANT = 'assistant',
  FRIEND = 'friend',
  ROLEPLAY = 'roleplay',
  IMAGE_GENERATION = 'image_generation',
  POWER_USER = 'power_user',
  CLOUD = 'cloud',
  EXPERT = 'expert',
}

export interface UseCaseModel {
  modelName: string;
  /** "" where the user brings the model. */
  modelAuthor: string;
  /** Also the id of its download; "" when there is nothing to download. Its last part names the file. */
  modelDownloadLink: string;
  /** Bytes. */
  modelDownloadSize: number;
  promptSettings: PromptSettings;
  image?: string;
}

export interface UseCase {
  id: UseCaseId;
  title: string;
  /** One or two lines that begin with "- ". */
  description: string;
  model: UseCaseModel;
  enabledFeatures: readonly MiniAppDefinition[];
  image: string;
  iconName: `ic:round-${string}`;
  colour: string;
  /** Decimal gigabytes; 0 for any phone. */
  minRamRequired: number;
}

const model = (
  modelName: string,
  modelAuthor: string,
  file: string,
  modelDownloadSize: number,
  promptSettings: PromptSettings,
  image: string,
): UseCaseModel => ({
  modelName,
  modelAuthor,
  modelDownloadLink: `${DOWNLOAD_STORE}/models/${file}`,
  modelDownloadSize,
  promptSettings,
  image: `models/${image}.webp`,
});

const nothingToDownload = (modelName: string, modelAuthor: string, promptSettings: PromptSettings): UseCaseModel => ({
  modelName,
  modelAuthor,
  modelDownloadLink: '',
  modelDownloadSize: 0,
  promptSettings,
});

const GEMMA_2_2B = model(
  'Gemma 2 2B',
  'Google',
  'gemma-2-2b-it-Q4_K_M.gguf',
  1_710_000_000,
  GEMMA_PROMPT,
  'gemma-2-2b',
);
const GEMMASUTRA_FILE = 'Gemmasutra-Mini-2B-v1-Q4_K_M.gguf';
const GEMMASUTRA = model(
  'Gemmasutra Mini',
  'TheDrummer',
  GEMMASUTRA_FILE,
  1_230_000_000,
  GEMMA_PROMPT,
  'gemmasutra-mini',
);

/** In the order of the carousel. */
export const USE_CASES: readonly UseCase[] = [
  {
    id: UseCaseId.BASIC,
    title: 'Basic',
    description: '- use a conversational AI\n- no extra features are enabled for best performance',
    model: GEMMA_2_2B,
    enabledFeatures: [],
    image: 'use-cases/basic.webp',
    iconName: 'ic:round-school',
    colour: '#50C878',
    minRamRequired: 6,
  },
  {
    id: UseCaseId.ASSISTANT,
    title: 'Assistant',
    description:
      '- use Veyra as a personal assistant\n- good at everyday conversation, general knowledge, and task management',
    model: GEMMA_2_2B,
    enabledFeatures: [VEYRA_AGENTS_APP, VEYRA_MCPSUPPORT_APP, SENTIMENTDETECTION_APP],
    image: 'use-cases/assistant.webp',
    iconName: 'ic:round-assistant',
    colour: '#4A90E2',
    minRamRequired: 6,
  },
  {
    id: UseCaseId.FRIEND,
    title: 'Friend',
    description:
      '- Veyra is more conversational and friendly\n- better at casual conversation and emotional support, but worse in knowledge and factual information',
    model: model(
      'Impish LLAMA 3B',
      'SicariusSicariiStuff',
      'Impish_LLAMA_3B-Q4_K_M.gguf',
      2_020_000_000,
      LLAMA3_PROMPT,
      'impish-llama-3b',
    ),
    enabledFeatures: [LONG_TERM_MEMORY_APP, VOICE_CHAT_APP, LIVE2D_APP, DREAM_APP, HOROSCOPES_APP, VEYRA_AGENTS_APP],
    image: 'use-cases/friend.webp',
    iconName: 'ic:round-favorite',
    colour: '#FF7E5F',
    minRamRequired: 6,
  },
  {
    id: UseCaseId.ROLEPLAY,
    title: 'Roleplay',
    description:
      '- Veyra can impersonate multiple different characters\n- create your own characters and scenarios for roleplay',
    model: GEMMASUTRA,
    enabledFeatures: [
      CREATECHARACTER_APP,
      PERSONALITYHUB_APP,
      LIVE2D_APP,
      REFERENCES_APP,
      ROLEPLAY_APP,
      LONG_TERM_MEMORY_APP,
      VEYRA_AGENTS_APP,
    ],
    image: 'use-cases/roleplay.webp',
    iconName: 'ic:round-menu-book',
    colour: '#DB7093',
    minRamRequired: 6,
  },
  {
    id: UseCaseId.IMAGE_GENERATION,
    title: 'Image Generation',
    description: '- generate images locally on your device\n- create your characters using both text and images',
    model: GEMMASUTRA,
    enabledFeatures: [
      STABLEDIFFUSION_APP,
      IMAGE_UPSCALER_APP,
      CREATECHARACTER_APP,
      CREATECHARACTERAI_APP,
      PERSONALITYHUB_APP,
      VEYRA_AGENTS_APP,
    ],
    image: 'use-cases/image_generation.webp',
    iconName: 'ic:round-camera',
    colour: '#8A2BE2',
    minRamRequired: 6,
  },
  {
    id: UseCaseId.POWER_USER,
    title: 'Power User',
    description: '- enables all features that do not conflict with each other',
    model: model(
      'Violet Twilight 12B',
      'Epiculous',
      'Violet_Twilight-v0.2.i1-Q2_K.gguf',
      4_790_000_000,
      DEFAULT_PROMPT_SETTINGS,
      'violet-twilight-12b',
    ),
    enabledFeatures: [
      MOBILEVLM_APP,
      STABLEDIFFUSION_APP,
      CREATECHARACTER_APP,
      CREATECHARACTERAI_APP,
      PERSONALITYHUB_APP,
      VEYRA_AGENTS_APP,
      SENTIMENTDETECTION_APP,
      LONG_TERM_MEMORY_APP,
      VOICE_CHAT_APP,
      REFERENCES_APP,
      ROLEPLAY_APP,
      DREAM_APP,
      HOROSCOPES_APP,
      TASKMANAGER_APP,
    ],
    image: 'use-cases/power_user.webp',
    iconName: 'ic:round-construction',
    colour: '#FF4D4D',
    minRamRequired: 12,
  },
  {
    id: UseCaseId.CLOUD,
    title: 'Cloud',
    description:
      '- use Veyra hosted on the cloud\n- able to run very powerful AI, but limited privacy (your conversation data is collected by the cloud provider)',
    model: nothingToDownload('Veyra Cloud', 'Veyra', CLOUD_PROMPT_SETTINGS),
    enabledFeatures: [VEYRA_CLOUD_APP],
    image: 'use-cases/cloud.webp',
    iconName: 'ic:round-cloud',
    colour: '#75AADB',
    minRamRequired: 0,
  },
  {
    id: UseCaseId.EXPERT,
    title: 'Expert',
    description: '- bring your own GGUF models\n- enable/disable features at your own discretion',
    model: nothingToDownload('Custom', '', DEFAULT_PROMPT_SETTINGS),
    enabledFeatures: [],
    image: 'use-cases/expert.webp',
    iconName: 'ic:round-psychology',
    colour: '#FFD700',
    minRamRequired: 0,
  },
];

const GEMMA_3N_E4B = model(
  'Gemma 3n E4B',
  'Google',
  'gemma-3n-E4B-it-Q4_K_M.gguf',
  2_370_000_000,
  GEMMA_PROMPT,
  'gemma-3n-e4b',
);

/** Larger ones for phones with much memory and a fast processor. */
export const HIGH_RAM_USE_CASE_MODELS: Partial<Record<UseCaseId, UseCaseModel>> = {
  [UseCaseId.BASIC]: GEMMA_3N_E4B,
  [UseCaseId.ASSISTANT]: GEMMA_3N_E4B,
  [UseCaseId.FRIEND]: model(
    'Wingless Imp 8B',
    'SicariusSicariiStuff',
    'Wingless_Imp_8B-Q4_K_M.gguf',
    4_660_000_000,
    LLAMA3_PROMPT,
    'wingless-imp-8b',
  ),
  [UseCaseId.ROLEPLAY]: model(
    'L3 Rhaenys 8B',
    'tannedbum',
    'L3-Rhaenys-8B-Q4_K_M.gguf',
    4_660_000_000,
    LLAMA3_PROMPT,
    'l3-rhaenys-8b',
  ),
  [UseCaseId.IMAGE_GENERATION]: model(
    'Gemmasutra Mini 2B',
    'TheDrummer',
    GEMMASUTRA_FILE,
    1_630_000_000,
    GEMMA_PROMPT,
    'gemmasutra-mini',
  ),
  [UseCaseId.POWER_USER]: model(
    'Violet Twilight 12B',
    'Epiculous',
    'Violet_Twilight-v0.2-Q4_0.gguf',
    7_070_000_000,
    DEFAULT_PROMPT_SETTINGS,
    'violet-twilight-12b',
  ),
};
