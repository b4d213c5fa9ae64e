import { expect, test } from 'vitest';
import { Database } from './Database.ts';

const memory = (characterId: string, rawText: string) => ({
  sessionId: 'chat',
  minTimestamp: 1,
  maxTimestamp: 2,
  summary: null,
  knowledgeGraphJSON: null,
  characterId,
  rawText,
});

test.each([
  ['Russian', 'Как звали мою собаку?', 'User: Моя собака Рекс любит гулять.', 'User: Сегодня идёт дождь.'],
  ['Korean', '우리 강아지 이름이 뭐였지?', 'User: 강아지는 공원을 좋아해요.', 'User: 오늘은 비가 와요.'],
  ['Japanese', '犬の名前は何でしたか？', 'User: 私の犬は公園が好きです。', 'User: 今日は雨です。'],
  ['Chinese', '我的狗叫什么名字？', 'User: 我家的狗喜欢在公园散步。', 'User: 今天下雨了。'],
  ['Vietnamese', 'Công viên nào vậy?', 'User: Con chó thích công viên.', 'User: Hôm nay trời mưa.'],
  ['Vietnamese without accents', 'Da Nang co dep khong?', 'User: Mình thích Đà Nẵng.', 'User: Hôm nay trời mưa.'],
  ['Polish without accents', 'Gdzie jest zolw?', 'User: Nasz ŻÓŁW lubi park.', 'User: Dzisiaj pada deszcz.'],
  ['Japanese letters for sounds', 'さくらはどこですか？', 'User: 妹のさくらは大阪にいます。', 'User: ここは雨です。'],
  ['Polish', 'Gdzie jest Łatka?', 'User: Nasza Łatka lubi park.', 'User: Dzisiaj pada deszcz.'],
])('A conversation in %s is found by its words', async (language, message, meant, other) => {
  const { MEMORY } = await Database.getInstance();
  for (const text of [meant, other]) await MEMORY.insertMemory(memory(language, text));
  await MEMORY.insertMemory(memory('somebody else', meant));
  const found = await MEMORY.fts5Search(message, language, 10);
  expect(found.map(({ rawText }) => rawText)).toEqual([meant]);
  expect(found[0]?.highlight).toBeTruthy();
});
