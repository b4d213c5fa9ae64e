/** Everything the user and the model have written so far, under the names by which it is stored. */
export interface CreatorSavedData {
  charName: string;
  charDescKeywords: string;
  charDesc: string;
  charPersonalityKeywords: string;
  charPersonality: string;
  charScenarioKeywords: string;
  charScenario: string;
  /** Paths of generated pictures. */
  imgUrl: string | null;
  bgImgUrl: string | null;
  /** Set while the character is being stored: finds it, should the rest be cut off. */
  mark?: string;
}

export const NOTHING_SAVED: CreatorSavedData = {
  charName: '',
  charDescKeywords: '',
  charDesc: '',
  charPersonalityKeywords: '',
  charPersonality: '',
  charScenarioKeywords: '',
  charScenario: '',
  imgUrl: null,
  bgImgUrl: null,
};

/** Null for what can't be read. */
export function parseSavedData(json: string): CreatorSavedData | null {
  try {
    const saved: Partial<CreatorSavedData> = JSON.parse(json);
    const known = [...Object.keys(NOTHING_SAVED), 'mark'] as (keyof CreatorSavedData)[];
    const texts = known.filter((key) => typeof saved[key] === 'string').map((key) => [key, saved[key]]);
    return { ...NOTHING_SAVED, ...Object.fromEntries(texts) };
  } catch {
    return null;
  }
}
