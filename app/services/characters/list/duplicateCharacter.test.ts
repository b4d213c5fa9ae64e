import sharp from 'sharp';
import { expect, test } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { DOCUMENTS } from '../../../config/folders.ts';
import { CHARACTERS } from '../../../models/characters/CHARACTERS.ts';
import { Database } from '../../database/Database.ts';
import { buildCharacter } from '../buildCharacter.ts';
import { getCharacterExpressionImages } from '../expressionImages.ts';
import { duplicateCharacter } from './duplicateCharacter.ts';

const { CHARACTERS: table } = await Database.getInstance();
await phone.files.makeFolder(`${DOCUMENTS}/user-characters`);

test.each(CHARACTERS.filter(({ type }) => type !== 'live2d'))('$id is copied with its pictures', async (character) => {
  const id = await duplicateCharacter(character);
  const copy = await table.findUserCharacterById(id);
  expect(JSON.parse(copy?.tavernCharacterCard ?? '')).toEqual(character.charCard);
  for (const picture of [copy?.image, copy?.backgroundImage, copy?.chatBackgroundImage]) {
    expect(picture).toMatch(/^user-characters\/.*-characterImg\.(jpg|png)$/);
    const { format } = await sharp(await phone.files.readBytes(`${DOCUMENTS}/${picture}`)).metadata();
    expect(picture?.endsWith(format === 'jpeg' ? 'jpg' : `${format}`)).toBe(true);
  }
});

test("a copy of a user's character keeps all settings, also 0, and has its own pictures and no place on the hub", async () => {
  await phone.files.writeText(`${DOCUMENTS}/user-characters/face.png`, 'face');
  const original = {
    image: 'user-characters/face.png',
    backgroundImage: 'user-characters/gone.png',
    chatBackgroundImage: 'rive-davuz',
    chatAnimatedBackgroundImage: 'dance.riv',
    tavernCharacterCard: '{"data":{"name":"Zoë","description":"Sings."},"own":1}',
    personalityHubId: 7,
    voiceId: 'voice',
    enableToolkit: 1,
    temp: 0,
    dynTempRange: 0,
    topP: 0.5,
    minP: 0,
    sdModelId: 'a-model-that-is-gone',
    allowSendImg: true,
    imgGenFallbackPhrase: 'show me',
    alwaysIncludeCharDescInImgPrompt: true,
    imgPromptPrefix: 'photo',
    agentIds: 'one,two',
    referenceDocIds: '3,4',
  };
  const id = await table.insertOrUpdateUserCharacterV2({ id: 0, ...original });
  const stored = await table.findUserCharacterById(id);
  if (!stored) throw new Error('It was not stored');
  for (const name of [`custom-${id}-joy.png`, `custom-${id}0-joy.png`])
    await phone.files.writeText(`${DOCUMENTS}/user-characters/${name}`, name);
  const copy = await table.findUserCharacterById(await duplicateCharacter(buildCharacter(stored, [])));
  expect(Object.keys(await getCharacterExpressionImages(`custom-${copy?.id}`))).toEqual(['joy']);
  expect(copy).toMatchObject({
    ...original,
    image: expect.any(String),
    backgroundImage: null,
    personalityHubId: null,
  });
  expect(copy?.image).not.toBe(original.image);
  expect(await phone.files.readText(`${DOCUMENTS}/${copy?.image}`)).toBe('face');
});
