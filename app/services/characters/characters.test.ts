import { expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { VEYRA } from '../../models/characters/CHARACTERS.ts';
import { DEFAULT_PERSONA } from '../../models/User.ts';
import { Database } from '../database/Database.ts';
import type { UserCharacterV2 } from '../database/DBCharacterService.ts';
import { ImageGenService } from '../imagegen/ImageGenService.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { buildCharacter } from './buildCharacter.ts';
import { buildChatScreenParamsFromCharacter } from './buildChatScreenParams.ts';
import { getCharacterExpressionImages } from './expressionImages.ts';
import { getAllCharacters } from './getAllCharacters.ts';
import { insertNames } from './list/insertNames.ts';
import { isMinor } from './safeguard/minors.ts';

const card = (data: object) => JSON.stringify({ spec: 'chara_card_v2', spec_version: '2.0', data });

function row(more: Partial<UserCharacterV2>): UserCharacterV2 {
  return { id: 0, tavernCharacterCard: card({ name: 'Mia', description: 'D' }), ...more } as UserCharacterV2;
}

test('a stored character becomes a chat partner', () => {
  const character = buildCharacter(
    row({
      id: 7,
      image: 'user-characters/a.png',
      chatBackgroundImage: 'rive-sea',
      agentIds: 'a,b',
      referenceDocIds: '3,x,7',
    }),
    [],
  );
  expect(character).toMatchObject({
    id: 'custom-7',
    type: 'user',
    imageName: 'file:///documents/user-characters/a.png',
    backgroundImageName: 'default_character_bg.jpg',
    chatBackgroundImage: 'rive-sea',
    agentIds: ['a', 'b'],
    referenceDocIds: [3, 7],
    charCard: { data: { name: 'Mia', personality: '' } },
  });
  const flat = buildCharacter(row({ tavernCharacterCard: '{"name":"Mia","first_mes":"Hey"}' }), []);
  expect(flat.charCard.data).toMatchObject({ name: 'Mia', alternate_greetings: ['Hey'] });
});

test("a card's comments and blanks around its name are neither shown nor sent", () => {
  const description = 'Tall.\n{{// for {{char}}, by me}}\nKind{{// {really} }} to {{user}}.';
  const character = buildCharacter(row({ tavernCharacterCard: card({ name: ' Dr. Max ', description }) }), []);
  const { data } = character.charCard;
  expect([data.name, data.description]).toEqual(['Dr. Max', 'Tall.\nKind to {{user}}.']);
  const young = card({ name: 'Mia', description: 'Likes tea.{{// She is 15 years old.}}' });
  expect(isMinor(buildCharacter(row({ tavernCharacterCard: young }), []).charCard.data)).toBe(true);
  const ann = { ...DEFAULT_PERSONA, name: 'Ann' };
  expect(insertNames('{{char}} likes {{user}}.{{// hm}}', character, ann)).toBe('Dr. Max likes Ann.');
});

test('the list contains all characters except those with an invalid card or a missing mini-app', async () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  const { CHARACTERS } = await Database.getInstance();
  const broken = await CHARACTERS.insertOrUpdateUserCharacterV2(row({ tavernCharacterCard: 'no JSON' }));
  await CHARACTERS.insertOrUpdateUserCharacterV2(row({}));
  const animated = card({ name: 'Live', description: 'D', tags: ['live2d'] });
  await CHARACTERS.insertOrUpdateUserCharacterV2(row({ tavernCharacterCard: animated }));

  const names = async () => (await getAllCharacters()).map(({ charCard }) => charCard.data.name);
  expect((await names())[0]).toBe('Veyra');
  expect((await names()).at(-1)).toBe('Mia');
  expect(error.mock.calls[0]?.[0]).toContain(`character ${broken} `);

  await UserSettingsService.saveSetting(UserSettingKey.HIDE_PRESET_CHARACTERS, true);
  await UserSettingsService.changeEnabledApps((apps) => [...apps, 'Live2dAppScreen']);
  expect(await names()).toEqual(['Mia', 'Live']);
});

test('the assistant gets precise sampler values and, in a copy, the selected image model', async () => {
  vi.spyOn(ImageGenService, 'getAllSDModels').mockResolvedValue([{ id: 'painter' } as never]);
  await UserSettingsService.saveSetting(UserSettingKey.SD_SELECTED_MODEL_ID, 'painter');
  const params = await buildChatScreenParamsFromCharacter(VEYRA);
  expect(params).toMatchObject({ temp: 0.2, dynTempRange: 0.5, topP: 1, minP: 0.1, displayPrompt: null });
  expect(params.sessionId).toMatch(/^@ch_[0-9a-f-]{36}$/);
  expect(params.greeting).toBeTruthy();
  expect(params.character.imgGenSettings?.sdModel.id).toBe('painter');
  expect(VEYRA.imgGenSettings).toBeUndefined();
});

test("a user's character shows its greeting, and a given scene replaces its own", async () => {
  const data = { name: 'Mia', description: 'D', scenario: 'S', alternate_greetings: ['Hey'] };
  const character = buildCharacter(row({ id: 1, tavernCharacterCard: card(data) }), []);
  const params = await buildChatScreenParamsFromCharacter(character, 'session', null, 'T');
  expect(params).toMatchObject({ sessionId: 'session', greeting: 'Hey', displayPrompt: 'Hey', examplePrompts: [] });
  expect(params.prompt).toBe('Information about {{user}}: {{user_desc}}\n\nD\n\nT');
});

test('expressions belong to one character, the exact label first', async () => {
  await phone.files.makeFolder('/documents/user-characters');
  for (const name of ['custom-12-joy.png', 'custom-1-joy-1.png', 'custom-1-joy.png', 'custom-1-fear-2.png']) {
    await phone.files.writeText(`/documents/user-characters/${name}`, '');
  }
  expect(await getCharacterExpressionImages('custom-1')).toEqual({
    joy: 'file:///documents/user-characters/custom-1-joy.png',
    fear: 'file:///documents/user-characters/custom-1-fear-2.png',
  });
});
