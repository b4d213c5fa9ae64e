/** The draft of a new character. It is stored with these names. */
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
  /** Set before the character is saved, to find it again after a crash. See `saveCharacter`. */
  mark?: string;
}

export const EMPTY_CREATOR_DATA: CreatorSavedData = {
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

/** Null for invalid JSON. */
export function parseSavedData(json: string): CreatorSavedData | null {
  try {
    const saved: Partial<CreatorSavedData> = JSON.parse(json);
    const known = [...Object.keys(EMPTY_CREATOR_DATA), 'mark'] as (keyof CreatorSavedData)[];
    const texts = known.filter((key) => typeof saved[key] === 'string').map((key) => [key, saved[key]]);
    return { ...EMPTY_CREATOR_DATA, ...Object.fromEntries(texts) };
  } catch {
    return null;
  }
}
