import { APP_DATA_PATH } from '../config/folders.ts';

export enum TTSType {
  VITS_VCTK = 'vits-vctk',
  PIPER_ENUS_MEDIUM = 'piper-enUS-medium',
  PIPER_ENGB_MEDIUM = 'piper-enGB-medium',
  PIPER_HIGH = 'piper-high',
  NATIVE = 'native',
  ELEVEN_LABS = 'eleven-labs',
  KOKORO = 'kokoro',
  VEYRA_CLOUD = 'veyra-cloud',
}

export interface TTSVoice {
  name: string;
  tags: string[];
  type: TTSType;
  /** The model's file on the device, or the service's id of the voice. */
  modelName: string;
  modelDir?: string;
  modelDataDir?: string;
  /** Index of the speaker in the model. */
  voiceId: number;
  /** A browser's voice that sends the texts to its provider. */
  isOnline?: boolean;
}

type Row = [name: string, tags: string];

const onDevice = (type: TTSType, [name, tags]: Row, folder: string, modelName: string, voiceId = 0): TTSVoice => ({
  name,
  tags: tags.split(' '),
  type,
  modelName,
  modelDir: `${APP_DATA_PATH}/${folder}`,
  modelDataDir: `${APP_DATA_PATH}/${folder}/espeak-ng-data`,
  voiceId,
});

/** Voices of one model with many speakers. */
const speakers = (type: TTSType, folder: string, rows: Row[]) =>
  rows.map((row, voiceId) => onDevice(type, row, folder, 'model.onnx', voiceId));

/** Voices with a model each. */
const piper = (type: TTSType, folder: string, rows: [...Row, model: string][]) =>
  rows.map(([name, tags, model]) => onDevice(type, [name, tags], `${folder}/vits-piper-${model}`, `${model}.onnx`));

const cloud = ([name, tags]: Row): TTSVoice => ({
  name,
  tags: tags.split(' '),
  type: TTSType.VEYRA_CLOUD,
  modelName: name,
  voiceId: 0,
});

const VCTK: Row[] = [
  ['Amy', 'American female'],
  ['Emma', 'American female soft'],
  ['Oliver', 'American male brisk'],
  ['Sophie', 'American female clear'],
  ['William', 'American male clear deep'],
  ['Richard', 'American male slow'],
  ['Ethan', 'American male soft'],
  ['Ben', 'American male soft'],
  ['Henry', 'American male soft deep'],
  ['Russell', 'American male soft accent'],
  ['James', 'American male brisk soft'],
  ['Alex', 'American male soft'],
  ['Ava', 'American female slow soft'],
  ['Liam', 'American male'],
  ['Noah', 'American male clear'],
  ['Isabella', 'American female soft'],
  ['Lucas', 'American male'],
  ['Charlotte', 'American female clear'],
  ['Mia', 'American female clear'],
  ['Amelia', 'American female clear slow'],
  ['Harper', 'American female'],
  ['Evelyn', 'American female soft'],
  ['Lily', 'American female clear young'],
  ['Zoe', 'American female'],
  ['Grace', 'American female clear'],
  ['Mason', 'American male'],
  ['Logan', 'American male'],
  ['Samuel', 'American male slow'],
  ['David', 'American male slow deep'],
  ['Joseph', 'American male'],
  ['Carter', 'American male brisk'],
  ['Owen', 'American male'],
  ['Wyatt', 'American male clear slow'],
  ['Ella', 'American female soft'],
  ['Scarlett', 'American female clear bright'],
  ['Madison', 'American female soft slow'],
  ['John', 'American male soft'],
  ['Avery', 'American female clear'],
  ['Matthew', 'American male'],
  ['Jackson', 'American male deep'],
  ['Aiden', 'American male'],
  ['Gabriel', 'American male deep'],
  ['Sofia', 'American female'],
  ['Christopher', 'American male deep'],
  ['Camila', 'American female'],
  ['Aria', 'American female soft'],
  ['Andrew', 'American male soft slow'],
  ['Chloe', 'American female clear'],
  ['Victoria', 'American female brisk'],
  ['Claire', 'American female clear slow'],
  ['Natalie', 'American female soft'],
  ['Leah', 'American female'],
  ['Hazel', 'American female'],
  ['Lincoln', 'American male'],
  ['Violet', 'American female relaxed'],
  ['Ryan', 'American male soft'],
  ['Isaac', 'American male soft brisk'],
  ['Aurora', 'American female'],
  ['Savannah', 'American female clear'],
  ['Nathan', 'American male soft'],
  ['Benjamin', 'American male'],
  ['Caleb', 'American male soft deep'],
  ['Penelope', 'American female'],
  ['Daniel', 'American male'],
  ['Ruby', 'American female clear'],
  ['Stella', 'American female'],
  ['Taylor', 'American female clear'],
  ['Uma', 'American female soft'],
  ['Elijah', 'American male soft'],
  ['Finn', 'American male soft'],
  ['Vivian', 'American female clear'],
  ['Gavin', 'American male soft'],
  ['Hudson', 'American male clear'],
  ['Willow', 'Scottish female'],
  ['Yara', 'American female brisk'],
  ['Addison', 'American female brisk young'],
  ['Brielle', 'American female soft brisk'],
  ['Leo', 'American male soft'],
  ['Cora', 'American female brisk'],
  ['Delilah', 'American female clear'],
  ['Emery', 'American female relaxed'],
  ['Marco', 'American male'],
  ['Neil', 'American male brisk'],
  ['Fiona', 'American female clear'],
  ['Georgia', 'American female clear young'],
  ['Oscar', 'American male soft'],
  ['Preston', 'American male'],
  ['Iris', 'American female'],
  ['Shane', 'American male soft slow'],
  ['Juliet', 'American female'],
  ['Trevor', 'American male'],
  ['Kaitlyn', 'American female clear'],
  ['Lana', 'American female soft'],
  ['Melanie', 'American female young'],
  ['Nora', 'American female soft'],
  ['Paige', 'American female young'],
  ['Victor', 'American male'],
  ['Raquel', 'American female brisk young'],
  ['Serena', 'American female soft'],
  ['Tessa', 'American female accent'],
  ['Valerie', 'American female young'],
  ['Whitney', 'American female deep'],
  ['Xena', 'American female clear accent'],
  ['Yvonne', 'American female soft'],
  ['April', 'American female relaxed'],
  ['Celeste', 'American female brisk soft'],
  ['Daphne', 'American female soft young'],
  ['Mina', 'American female soft'],
  ['Glados', 'Robot'],
];

const PIPER_US: [...Row, model: string][] = [
  ['Amy', 'American female clear', 'en_US-amy-medium'],
  ['Artic', 'American male', 'en_US-arctic-medium'],
  ['Glados', 'Robot female', 'en_US-glados'],
  ['HFC Male', 'American male clear', 'en_US-hfc_male-medium'],
  ['Joe', 'American male deep', 'en_US-joe-medium'],
  ['Kusal', 'American male brisk', 'en_US-kusal-medium'],
  ['Artem', 'American male slow soft', 'en_US-l2arctic-medium'],
  ['Lessac', 'American female', 'en_US-lessac-medium'],
  ['Ritts', 'American female clear', 'en_US-libritts_r-medium'],
  ['Ryan', 'American male brisk', 'en_US-ryan-medium'],
];

const PIPER_GB: [...Row, model: string][] = [
  ['Alan', 'British male clear', 'en_GB-alan-medium'],
  ['Alba', 'British female clear', 'en_GB-alba-medium'],
  ['Aru', 'British female clear', 'en_GB-aru-medium'],
  ['Jenny', 'British female clear', 'en_GB-jenny_dioco-medium'],
  ['Alfie', 'British male clear', 'en_GB-northern_english_male-medium'],
  ['Semaine', 'British female clear', 'en_GB-semaine-medium'],
  ['Amy', 'British female clear', 'en_GB-moorlark-amy'],
];

const PIPER_HIGH: [...Row, model: string][] = [
  ['Lessac', 'American female', 'en_US-lessac-high'],
  ['Cori', 'British female', 'en_GB-cori-high'],
  ['Ryan', 'American male', 'en_US-ryan-high'],
  ['Linda', 'American female', 'en_US-ljspeech-high'],
];

const KOKORO: Row[] = [
  ['Kokoro', 'American female'],
  ['Bella', 'American female'],
  ['Nicole', 'American female quiet'],
  ['Sarah', 'American female'],
  ['Sky', 'American female'],
  ['Adam', 'American male'],
  ['Michael', 'American male'],
  ['Emma', 'British female'],
  ['Isabella', 'British female'],
  ['George', 'British male'],
  ['Lewis', 'British male'],
];

export const VEYRA_CLOUD_VOICES: readonly TTSVoice[] = (
  [
    ['Ashley', 'assistant default ai'],
    ['Sarah', 'female young fast energetic teen'],
    ['Dennis', 'male'],
    ['Theodore', 'male professor deep calm'],
    ['Pixie', 'female child cute small high-pitched'],
    ['Olivia', 'female'],
  ] satisfies Row[]
).map(cloud);

/** Stored voices are indexes in this list: never reorder it, and add only at the end. */
export const VEYRA_VOICES: readonly TTSVoice[] = [
  ...speakers(TTSType.VITS_VCTK, 'vits/vits-coqui-en-vctk', VCTK),
  ...piper(TTSType.PIPER_ENUS_MEDIUM, 'piper_medium_enUS', PIPER_US),
  ...piper(TTSType.PIPER_ENGB_MEDIUM, 'piper_medium_enGB', PIPER_GB),
  ...piper(TTSType.PIPER_HIGH, 'piper_high', PIPER_HIGH),
  ...speakers(TTSType.KOKORO, 'kokoro/kokoro-en-v0_19', KOKORO),
  ...VEYRA_CLOUD_VOICES,
];
