import { expect, test, vi } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { newChat, open, say, server, until } from '../../../../tests/support/chats.ts';
import { standIn } from '../../../../tests/support/standIn.ts';
import { VEYRA } from '../../../models/characters/CHARACTERS.ts';
import { SENTIMENT_LABELS, type SentimentLabel } from '../../../models/sentiments.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';

const FOLDER = '/documents/user-characters';

test('each mood shows its own video or picture, or the background of the chat', async () => {
  vi.spyOn(UserSettingsService, 'getEnabledApps').mockResolvedValue(['CharacterExpressionsAppScreen']);
  const getSentiment = async (text: string) =>
    Object.fromEntries(SENTIMENT_LABELS.map((label) => [label, text.includes(label) ? 1 : 0])) as Record<
      SentimentLabel,
      number
    >;
  standIn({ ClassifierService: { getInstance: async () => ({ getSentiment }) } });
  for (const name of ['custom-7-joy.mp4', 'custom-7-fear.png']) await phone.files.writeText(`${FOLDER}/${name}`, '');
  const character = { ...VEYRA, id: 'custom-7', chatBackgroundImage: 'sea.jpg' };
  const session = await open({ ...(await newChat()), character });
  for (const [mood, background, backgroundVideo] of [
    ['joy', expect.stringContaining('joy.mp4'), expect.stringContaining('joy.mp4')],
    ['anger', 'sea.jpg', null],
    ['fear', expect.stringContaining('fear.png'), null],
  ] as const) {
    server.willAnswer(`Such ${mood}`);
    await say(session, 'Well?');
    await until(session, ({ sentiment }) => sentiment?.label === mood);
    await vi.waitFor(() => expect(session.store.getState()).toMatchObject({ background, backgroundVideo }));
  }
});
