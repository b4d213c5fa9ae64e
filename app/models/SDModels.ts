import { APP_DATA_URL_BASE, VEYRA_WEBSITE_URL } from '../config/services.ts';
import { SDBaseType } from './SDBaseType.ts';
import type { EngineType } from './User.ts';

export { SDBaseType };

export interface SDModel {
  id: string;
  type: SDBaseType;
  name: string;
  /** Download size in bytes; 0 for cloud and web UI models. */
  size: number;
  /** An asset name or an address; null for the user's own models. */
  image?: string | { uri: string };
  /** The model's zip archive. */
  downloadUrl?: string;
  /** The model's web page; "" if unknown. */
  originalUrl: string;
  creator: string;
  description: string;
  tags: string[];
  defaultPrompt: string;
  defaultNegativePrompt: string;
  defaultSteps: number;
  defaultCFG: number;
  /** Set if only this platform has the model. */
  platform?: 'android' | 'ios';
  /** A label in the catalogue; for a web UI its address. */
  apiEndpoint: string;
  apiKey?: string;
  apiModelName?: string;

  /** Set at runtime, never stored: the model is ready to use. */
  downloaded?: boolean;
  /** Set at runtime, never stored: the progress of its download. */
  modelStatus?: string;
  /** Set at runtime, never stored: there is no version for computers. */
  isForPhones?: boolean;
  /** Set at runtime, never stored: nobody has chosen it here, where this engine answers. It is the user's default one. */
  defaultFor?: EngineType;
}

/** What versions of a model for different hardware have in common. */
interface Style {
  name: string;
  creator?: string;
  /** The model's web page. */
  page?: string;
  description: string;
  /** Tags besides the model's family; "nsfw" comes first. */
  labels: string[];
  prompt: string;
  avoid: string;
  steps: number;
  cfg: number;
}

type Own = Partial<Pick<SDModel, 'image' | 'platform' | 'defaultPrompt' | 'defaultSteps' | 'defaultCFG'>>;

/** Pictures that aren't part of the app need a server. Without one the model has the default icon. */
const remotePicture = (id: string) =>
  APP_DATA_URL_BASE ? { uri: `${APP_DATA_URL_BASE}/sd/pictures/${id}.jpg` } : undefined;

function record(id: string, type: SDBaseType, size: number, tags: string[], style: Style): SDModel {
  return {
    id,
    type,
    name: style.name,
    size,
    image: remotePicture(id),
    originalUrl: style.page ?? '',
    creator: style.creator ?? 'Unknown',
    description: style.description,
    tags,
    defaultPrompt: style.prompt,
    defaultNegativePrompt: style.avoid,
    defaultSteps: style.steps,
    defaultCFG: style.cfg,
    apiEndpoint: 'Local',
  };
}

function onDevice(type: SDBaseType, id: string, size: number, style: Style, own: Own = {}): SDModel {
  const family = type === SDBaseType.SDXL_TURBO ? ['sdxl'] : type === SDBaseType.SD_QNN ? ['sd1.5', 'qnn'] : ['sd1.5'];
  return {
    ...record(id, type, size, [...family, ...style.labels], style),
    downloadUrl: `${APP_DATA_URL_BASE}/sd/${id}.zip`,
    platform: 'android',
    ...own,
  };
}

const mnn = (id: string, style: Style, own?: Own) => onDevice(SDBaseType.SD_MNN, id, 1203701087, style, own);

function inCloud(id: string, family: string, style: Omit<Style, 'creator' | 'page'>, own: Own = {}): SDModel {
  const tags = [family, ...style.labels, 'veyra cloud'];
  return {
    ...record(id, SDBaseType.SD_VEYRACLOUD, 0, tags, { ...style, creator: 'Veyra Cloud', page: VEYRA_WEBSITE_URL }),
    apiEndpoint: 'Veyra Cloud',
    ...own,
  };
}

const picture = (name: string) => ({ image: `image-models/${name}.jpg` });

const FLAWS = 'blurry, low quality, deformed, bad anatomy, bad hands, extra fingers, watermark, text';
const NOT_REAL = `${FLAWS}, (painting, cartoon, 3d render:1.3)`;
const ADULTS_ONLY = `(child, teenager, young:1.5), ${FLAWS}`;

const SD15: Style = {
  name: 'SD1.5 Base',
  creator: 'Runway ML',
  page: 'https://huggingface.co/stable-diffusion-v1-5/stable-diffusion-v1-5',
  description:
    'Stable Diffusion is a latent text-to-image diffusion model capable of generating photo-realistic images given any text input.',
  labels: ['general', 'base'],
  prompt: 'Astronaut on the moon, photograph, realistic',
  avoid: 'Blurry',
  steps: 30,
  cfg: 7,
};

const DREAMSHAPER: Style = {
  name: 'DreamShaper',
  description:
    'A good first choice for nearly everything: portraits, landscapes and fantasy, somewhere between a photograph and a painting.',
  labels: ['general'],
  prompt: 'a small tea house on a cliff above a sea of clouds, lanterns, sunset, (detailed:1.2), soft light',
  avoid: FLAWS,
  steps: 40,
  cfg: 8,
};

const REALCARTOON: Style = {
  name: 'RealCartoon',
  description: 'People and animals like from an animated film: round shapes, lively faces and soft light.',
  labels: ['cartoon', 'pixar'],
  prompt: 'a fox in a knitted scarf reading a map, autumn forest, big eyes, (soft light:1.2), animated film',
  avoid: FLAWS,
  steps: 30,
  cfg: 7,
};

const INK_AND_POP: Style = {
  name: 'Ink & Pop',
  description:
    'A merge of cartoon and anime models with strong outlines and bright, flat colours. Good for posters, stickers and comic panels.',
  labels: ['cartoon', 'anime'],
  prompt: 'girl on a scooter in a city by the sea, clean lines, flat colours, summer, (comic:1.1)',
  avoid: FLAWS,
  steps: 25,
  cfg: 7,
};

const PASTEL_MIX: Style = {
  name: 'Pastel Mix',
  description: 'Anime in soft pastel colours, with brush strokes that stay visible.',
  labels: ['anime'],
  prompt: 'girl under a cherry tree in the wind, pastel colours, (watercolour:1.1), dreamy',
  avoid: FLAWS,
  steps: 20,
  cfg: 5,
};

const TOONYOU: Style = {
  name: 'ToonYou',
  description: 'Cheerful cartoon characters with expressive faces and clean shading.',
  labels: ['cartoon'],
  prompt: 'boy with a backpack waving at the reader, school yard, morning, (cartoon:1.1), vivid colours',
  avoid: FLAWS,
  steps: 30,
  cfg: 8,
};

const DND_DIFFUSION: Style = {
  name: 'DnDiffusion 3.0',
  description:
    'Heroes, beasts and places for tabletop adventures. Name the people and the class of your character in the prompt.',
  labels: ['fantasy'],
  prompt: 'dwarf cleric with a glowing hammer, stone hall, torchlight, (fantasy portrait:1.2), detailed armour',
  avoid: FLAWS,
  steps: 40,
  cfg: 7,
};

const REALISTIC_VISION: Style = {
  name: 'Realistic Vision Hyper',
  description: 'Photographs of people and places in few steps, so it is quick even on a phone.',
  labels: ['realistic'],
  prompt: 'closeup face photo of caucasian man in black clothes, night city street, bokeh',
  avoid: NOT_REAL,
  steps: 14,
  cfg: 1.5,
};

const DELIBERATE: Style = {
  name: 'Deliberate v2',
  description: 'Follows long and exact descriptions well, and draws convincing people, things and rooms.',
  labels: ['realistic'],
  prompt: 'old watchmaker at his bench, window light, dust in the air, 50mm photograph, (detailed:1.1)',
  avoid: FLAWS,
  steps: 30,
  cfg: 8,
};

const SDXL_TURBO: Style = {
  name: 'SDXL Turbo',
  creator: 'Stability AI',
  page: 'https://huggingface.co/stabilityai/sdxl-turbo',
  description:
    'SDXL-Turbo is a fast generative text-to-image model that can synthesize photorealistic images from a text prompt in a single network evaluation.',
  labels: ['general', 'base'],
  prompt: 'A beautiful sunset over the countryside, photograph, realistic',
  avoid: 'Blurry',
  steps: 3,
  cfg: 3.5,
};

const ANIME_MIX_XL: Style = {
  name: 'AnimeMix XL',
  description: 'Anime with the detail of the larger SDXL family: fine hair, rich clothes and full backgrounds.',
  labels: ['anime'],
  prompt: 'swordswoman on a bridge in the rain, neon signs, (anime:1.1), detailed background',
  avoid: FLAWS,
  steps: 30,
  cfg: 7,
};

const RELIBERATE: Style = {
  name: 'Reliberate',
  description: 'Photographs of people in everyday scenes, with natural skin and light.',
  labels: ['realistic'],
  prompt: 'woman laughing in a street café, after the rain, warm light, 35mm photograph',
  avoid: NOT_REAL,
  steps: 30,
  cfg: 7,
};

const CYBERREALISTIC: Style = {
  name: 'CyberRealistic',
  description: 'Photographs with natural skin and calm colours. Short prompts are enough.',
  labels: ['realistic'],
  prompt: 'portrait of a fisherman, grey beard, knitted cap, harbour at dawn, photograph',
  avoid: NOT_REAL,
  steps: 30,
  cfg: 5,
};

const DAYLIGHT: Style = {
  name: 'Daylight Portrait',
  description: 'Portraits as a photographer takes them at a window: soft shadows, honest faces.',
  labels: ['realistic'],
  prompt: 'portrait of an elderly woman with silver hair, window light, linen shirt, 85mm photograph',
  avoid: NOT_REAL,
  steps: 30,
  cfg: 6,
};

const EASTWIND: Style = {
  name: 'Eastwind Portrait',
  description: 'Realistic portraits of East Asian people, in the streets, at home or in traditional dress.',
  labels: ['realistic', 'asian'],
  prompt: 'portrait of a man in a hanbok, palace garden, autumn leaves, photograph, (soft light:1.1)',
  avoid: NOT_REAL,
  steps: 30,
  cfg: 6,
};

const ORANGE_MIX: Style = {
  name: 'AbyssOrangeMix3',
  description: 'Detailed anime with deep colours and light as in a painting.',
  labels: ['anime'],
  prompt: 'witch in a library at night, floating candles, (detailed eyes:1.1), warm light',
  avoid: FLAWS,
  steps: 30,
  cfg: 7,
};

const RAWCHARM: Style = {
  name: 'RawCharm Dream',
  description:
    'Photographs in the quality of the SDXL family, with film-like colours. Made for adults: it draws nudity unless you tell it not to.',
  labels: ['nsfw', 'photorealistic'],
  prompt: 'portrait of a woman in her thirties, evening dress, hotel bar, film grain',
  avoid: ADULTS_ONLY,
  steps: 25,
  cfg: 2.5,
};

const CHILLOUT: Style = {
  name: 'ChilloutMix',
  description:
    'Realistic portraits, mostly of East Asian people. Made for adults: it draws nudity unless you tell it not to.',
  labels: ['nsfw', 'asian'],
  prompt: 'portrait of a woman in her thirties, wool coat, winter street, photograph',
  avoid: ADULTS_ONLY,
  steps: 20,
  cfg: 7,
};

const HASSAKU: Style = {
  name: 'Hassaku',
  description: 'Bright, glossy anime with clear lines. Made for adults: it draws nudity unless you tell it not to.',
  labels: ['nsfw', 'anime', 'hentai'],
  prompt: 'adult woman in a summer dress, harbour, sunglasses, (anime:1.1), bright colours',
  avoid: ADULTS_ONLY,
  steps: 28,
  cfg: 7,
};

const PORNMASTER: Style = {
  name: 'PornMaster',
  description: 'Realistic pictures of people. Made for adults: it draws nudity unless you tell it not to.',
  labels: ['nsfw', 'realistic'],
  prompt: 'portrait of a man in his forties, open shirt, balcony, evening sun, photograph',
  avoid: ADULTS_ONLY,
  steps: 30,
  cfg: 7,
};

const SEVEN_PAG: Style = {
  name: '7PAG',
  description: 'Anime with soft shading. Made for adults: it draws nudity unless you tell it not to.',
  labels: ['nsfw', 'hentai'],
  prompt: 'adult woman in a kimono, tea room, evening, (anime:1.1), soft shading',
  avoid: ADULTS_ONLY,
  steps: 30,
  cfg: 7,
};

const ULTRONMIX: Style = {
  name: 'UltronMix',
  description:
    'Half cartoon, half anime, with bold colours. Made for adults: it draws nudity unless you tell it not to.',
  labels: ['nsfw', 'cartoon', 'anime'],
  prompt: 'adult superheroine on a rooftop, cape in the wind, city lights, bold colours',
  avoid: ADULTS_ONLY,
  steps: 30,
  cfg: 6,
};

const FURRY_BLEND: Style = {
  name: 'FurryBlend',
  description:
    'Animal characters who walk upright, with soft fur and human gestures. Made for adults: it draws nudity unless you tell it not to.',
  labels: ['nsfw', 'furry', 'anthro'],
  prompt: 'adult anthro wolf in a leather jacket, motorbike, desert road, detailed fur',
  avoid: ADULTS_ONLY,
  steps: 30,
  cfg: 7,
};

const FLUFFITY: Style = {
  name: 'Fluffity',
  description:
    'Animal characters with very fluffy fur and warm colours. Made for adults: it draws nudity unless you tell it not to.',
  labels: ['nsfw', 'furry', 'anthro'],
  prompt: 'adult anthro fox baker, flour on the apron, warm kitchen, fluffy fur',
  avoid: ADULTS_ONLY,
  steps: 30,
  cfg: 7,
};

const FURRY_AMETRINE: Style = {
  name: 'Furry Ametrine',
  description:
    'Animal characters in rich, jewel-like colours. Made for adults: it draws nudity unless you tell it not to.',
  labels: ['nsfw', 'furry', 'anthro'],
  prompt: 'adult anthro lynx sorcerer, violet robe, crystals, detailed fur',
  avoid: ADULTS_ONLY,
  steps: 30,
  cfg: 7,
};

const URPM: Style = {
  name: 'Uber Realistic Porn Merge',
  description:
    'Photographs of people, in portraits and in scenes. Made for adults: it draws nudity unless you tell it not to.',
  labels: ['nsfw', 'realistic'],
  prompt: 'portrait of a woman in her forties, red dress, theatre, photograph',
  avoid: ADULTS_ONLY,
  steps: 30,
  cfg: 4,
};

const ASIAN_COSPLAY: Style = {
  name: 'Hardcore Asian Cosplay',
  description: 'Realistic people in costumes. Made for adults: it draws nudity unless you tell it not to.',
  labels: ['nsfw', 'asian'],
  prompt: 'adult woman dressed as a knight, silver armour, convention hall, photograph',
  avoid: ADULTS_ONLY,
  steps: 30,
  cfg: 7,
};

const HENTAI_GAPE: Style = {
  name: 'HentaiGapeMix',
  description: 'Explicit anime. Made for adults: it draws nudity unless you tell it not to.',
  labels: ['nsfw', 'hentai'],
  prompt: 'adult woman in an evening dress, ballroom, (anime:1.1), detailed',
  avoid: ADULTS_ONLY,
  steps: 30,
  cfg: 7,
};

const ALPHAFUR: Style = {
  name: 'AlphaFur v5',
  description: 'Strong, detailed animal characters. Made for adults: it draws nudity unless you tell it not to.',
  labels: ['nsfw', 'furry', 'anthro'],
  prompt: 'adult anthro bear in a lumberjack shirt, forest cabin, detailed fur',
  avoid: ADULTS_ONLY,
  steps: 30,
  cfg: 7,
};

/** In the order of the picker: models for adults come last. */
export const SD_MODELS: readonly SDModel[] = [
  mnn('sd1_5-mnn', SD15, { ...picture('sd15'), platform: undefined }),
  mnn('dreamshaper-mnn', DREAMSHAPER, { ...picture('dreamshaper'), platform: undefined }),
  mnn('realcartoon-mnn', REALCARTOON, { ...picture('realcartoon'), platform: undefined }),
  onDevice(SDBaseType.SD1_5, 'inkandpop-veyra5_4_0', 4289664373, INK_AND_POP, picture('ink-and-pop')),
  mnn('pastelmix-veyra5_4_0', PASTEL_MIX),
  onDevice(SDBaseType.SD1_5, 'toonyou-veyra5_4_0', 4289664373, TOONYOU),
  onDevice(SDBaseType.SD1_5, 'DnDiffusion3.0-veyra5_4_0', 4289664373, DND_DIFFUSION),
  onDevice(SDBaseType.SD_COREML, 'realisticvisionhyper-coreml', 3500000000, REALISTIC_VISION, {
    ...picture('realistic-vision'),
    platform: 'ios',
  }),
  onDevice(SDBaseType.SD_COREML, 'deliberatev2-coreml', 3500000000, DELIBERATE, { platform: 'ios' }),
  onDevice(SDBaseType.SDXL_TURBO, 'sdxlturbo', 7407317931, SDXL_TURBO, picture('sdxl-turbo')),
  onDevice(SDBaseType.SDXL_TURBO, 'animemixxl', 7407317931, ANIME_MIX_XL, picture('animemix')),
  inCloud(
    'FLUX.1-dev',
    'flux',
    {
      name: 'FLUX.1[dev]',
      description:
        'Understands whole sentences, writes legible words into pictures and gets hands right. The best choice for exact wishes.',
      labels: ['general'],
      prompt: 'a hand-painted sign that says "open all night" above a small noodle bar, rain, reflections, photograph',
      avoid: '',
      steps: 20,
      cfg: 1,
    },
    picture('flux'),
  ),
  inCloud(
    'BrainDance',
    'sd1.5',
    {
      name: 'BrainDance',
      description: 'Animated-film characters with a neon glow: glossy, colourful and full of energy.',
      labels: ['cartoon', 'pixar'],
      prompt: 'robot street musician, neon city, crowd, (animated film:1.2), rain',
      avoid: FLAWS,
      steps: 30,
      cfg: 7,
    },
    picture('braindance'),
  ),
  inCloud(
    'CyberRealisticXL',
    'sdxl',
    {
      name: 'CyberRealistic XL',
      description: 'Photographs in high detail, from portraits to products.',
      labels: ['realistic'],
      prompt: 'hands of a potter at the wheel, wet clay, side light, photograph',
      avoid: NOT_REAL,
      steps: 30,
      cfg: 5,
    },
    picture('cyberrealistic-xl'),
  ),
  inCloud(
    'iniverse',
    'sd1.5',
    {
      name: 'iNiverse Mix',
      description: 'Realistic people with a natural look, at its best with East Asian faces.',
      labels: ['realistic', 'asian'],
      prompt: 'portrait of a woman in a raincoat, night market, steam, lanterns, photograph',
      avoid: NOT_REAL,
      steps: 30,
      cfg: 4,
    },
    picture('iniverse'),
  ),
  onDevice(SDBaseType.SD_QNN, 'sd1.5-qnn2.32-htp', 1705036667, SD15, {
    ...picture('sd15-npu'),
    defaultPrompt: 'Top down view of a basket full of fresh berries, realistic',
  }),
  onDevice(SDBaseType.SD_QNN, 'cyberrealistic-qnn2.37-htp', 1223901632, CYBERREALISTIC, picture('cyberrealistic')),
  onDevice(SDBaseType.SD_QNN, 'daylightportrait-qnn2.32-htp', 1705036667, DAYLIGHT, picture('daylight')),
  onDevice(SDBaseType.SD_QNN, 'dreamshaper-qnn2.32-htp', 1705036667, DREAMSHAPER, picture('dreamshaper-npu')),
  onDevice(
    SDBaseType.SD_QNN,
    'realisticvisionhyper-qnn2.37-htp',
    1223901632,
    REALISTIC_VISION,
    picture('realistic-vision'),
  ),
  onDevice(SDBaseType.SD_QNN, 'eastwindportrait-qnn2.32-htp', 1705036667, EASTWIND),
  onDevice(SDBaseType.SD_QNN, 'reliberate-qnn2.32-htp', 1705036667, RELIBERATE),
  onDevice(SDBaseType.SD_QNN, 'realcartoon-qnn2.32-htp', 1705036667, REALCARTOON, picture('realcartoon-npu')),
  onDevice(SDBaseType.SD_QNN, 'abyssorangemix3-qnn2.32-htp', 1999372883, ORANGE_MIX),
  onDevice(SDBaseType.SD_QNN, 'toonyou_beta6-qnn2.32-htp', 1705036667, TOONYOU),
  inCloud('Aurora', 'sd1.5', {
    name: 'Aurora',
    description:
      'Between cartoon and anime, with light like on a winter night. Made for adults: it draws nudity unless you tell it not to.',
    labels: ['nsfw', 'cartoon', 'anime'],
    prompt: 'adult woman in a fur-lined coat, northern lights, snow, (anime:1.1)',
    avoid: ADULTS_ONLY,
    steps: 30,
    cfg: 8,
  }),
  inCloud('ArthemyReal', 'sd1.5', {
    name: 'Arthemy Real',
    description:
      'Realistic people, finely lit; it takes its time for it. Made for adults: it draws nudity unless you tell it not to.',
    labels: ['nsfw', 'realistic'],
    prompt: 'portrait of a man in his fifties, linen suit, old cinema, photograph',
    avoid: ADULTS_ONLY,
    steps: 50,
    cfg: 7,
  }),
  onDevice(SDBaseType.SDXL_TURBO, 'rawcharmdream', 8614475279, RAWCHARM),
  onDevice(SDBaseType.SD1_5, 'chilloutmix-veyra5_4_0', 6443356449, CHILLOUT, { platform: undefined }),
  mnn('hassaku-mnn', HASSAKU),
  mnn('pornmaster-mnn', PORNMASTER, { defaultCFG: 10.5 }),
  onDevice(SDBaseType.SD1_5, '7pag', 4289664373, SEVEN_PAG),
  onDevice(SDBaseType.SD1_5, 'ultronmix', 4289664373, ULTRONMIX),
  mnn('furryblend', FURRY_BLEND),
  mnn('fluffity-mnn', FLUFFITY),
  onDevice(SDBaseType.SD1_5, 'furryAmetrine', 4289664373, FURRY_AMETRINE),
  onDevice(SDBaseType.SD1_5, 'uberRealisticPornMerge_v23Final-veyra5_4_0', 3150575592, URPM),
  onDevice(SDBaseType.SD_QNN, 'URPM-qnn2.28-8gen2', 945544507, URPM, { defaultSteps: 45 }),
  onDevice(SDBaseType.SD_QNN, 'HardcoreAsianCosplay-qnn2.37-htp', 1223901632, ASIAN_COSPLAY),
  onDevice(SDBaseType.SD_QNN, 'hentaiGapeMix-qnn2.37-htp', 1223901632, HENTAI_GAPE),
  onDevice(SDBaseType.SD_QNN, 'chilloutmix-qnn2.32-htp', 1705036667, CHILLOUT),
  onDevice(SDBaseType.SD_QNN, 'pornmaster-qnn2.32-htp', 1705036667, PORNMASTER),
  onDevice(SDBaseType.SD_QNN, 'alphafur_v50-qnn2.32-htp', 1705036667, ALPHAFUR),
];

/** Comma-separated keywords for the buttons that choose random ones. */
export const CHAR_DESCRIPTION_KEYWORDS =
  'muscular, slender, athletic, petite, stocky, lanky, curvy, broad-shouldered, wiry, plump, sturdy, lithe, toned, tall, short, towering, willowy, compact, round-faced, oval-faced, square-jawed, heart-shaped, high-cheekboned, dimpled, angular, soft-featured, strong-chinned, long-necked, almond-eyed, wide-eyed, hooded-eyed, deep-set, bright-eyed, sleepy-eyed, blue-eyed, green-eyed, brown-eyed, hazel-eyed, grey-eyed, amber-eyed, dark-eyed, blonde, brunette, redheaded, black-haired, silver-haired, auburn, chestnut, white-haired, copper-haired, raven-haired, curly, wavy, straight-haired, braided, long-haired, short-haired, shaggy, spiky, cropped, shaved, balding, ponytailed, tousled, sleek, fair-skinned, dark-skinned, olive-skinned, tanned, bronzed, pale, rosy, golden, freckled, scarred, tattooed, pierced, bearded, moustached, clean-shaven, bespectacled, wrinkled, weathered, bushy-browed, thin-lipped, full-lipped, aquiline, snub-nosed, upright, slouching, poised, graceful, striking, elegant, tidy, wavy, freckled, dignified, well-groomed, rugged,voluptuous, shapely, lithe, toned, statuesque, svelte, alluring, striking, graceful, poised';

export const PERSONALITY_KEYWORDS =
  'ambitious, analytical, adventurous, assertive, altruistic, affectionate, attentive, brave, bold, bubbly, calm, candid, careful, caring, cautious, cheerful, clever, compassionate, competitive, confident, considerate, cooperative, courageous, creative, curious, cynical, daring, decisive, dependable, determined, diligent, diplomatic, disciplined, discreet, dramatic, dreamy, eager, easy-going, eccentric, empathetic, energetic, enthusiastic, fair-minded, faithful, fearless, flexible, forgiving, frank, friendly, frugal, generous, gentle, good-natured, grumpy, hard-working, helpful, honest, hopeful, humble, humorous, idealistic, imaginative, impatient, impulsive, independent, introverted, inventive, kind, level-headed, lively, logical, loyal, mischievous, modest, moody, mysterious, nostalgic, observant, open-minded, optimistic, orderly, outgoing, patient, perceptive, persistent, philosophical, playful, polite, practical, proud, punctual, quick-witted, quiet, rebellious, reliable, reserved, resourceful, sarcastic, sceptical, sensitive, serious, shy, sincere, sociable, spontaneous, stoic, stubborn, thoughtful, tolerant, witty, passionate, seductive, alluring, sensual, tempting, passionate, charming, coy, magnetic, captivating, enticing';

export const SCENARIO_KEYWORDS =
  'marketplace, library, university, coffee shop, down-town, train station, airport, harbour, beach, forest, meadow, mountain, valley, waterfall, riverbank, lakeside, island, desert, oasis, canyon, cave, volcano, glacier, swamp, jungle, savannah, orchard, vineyard, farm, barn, windmill, lighthouse, castle, palace, throne room, dungeon, monastery, temple, cathedral, shrine, graveyard, ruins, village, tavern, blacksmith, bakery, bookshop, flower shop, toy shop, antique shop, record shop, tailor, museum, art gallery, theatre, opera house, cinema, concert hall, circus, fairground, amusement park, zoo, aquarium, botanical garden, greenhouse, playground, park, stadium, gymnasium, swimming pool, ice rink, school, classroom, laboratory, observatory, hospital, courthouse, police station, fire station, post office, office, factory, warehouse, workshop, garage, motel, hotel lobby, rooftop, balcony, courtyard, kitchen, living room, attic, cellar, treehouse, log cabin, campsite, caravan, sailing boat, pirate ship, submarine, cruise ship, night train, tram, subway, bridge, tunnel, spaceship, space station, moon base, alien planet, cyberpunk city, floating city, underwater city, snowy village, bamboo forest, night market, tea house, library, beach, rooftop, bedroom, boudoir, private study, massage parlour, hot spring, sauna, dance studio, penthouse, private beach, secluded garden';
