/*
 * Checks that a failed request doesn't cost the chat its picture. The test sends a photo, lets the
 * next message fail with status 429, sends that message again and looks into the latest request.
 */
import { expect, test } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { alerts, newChat, open, say, server } from '../../../../tests/support/chats.ts';

test('after one busy moment the model still knows the photo that stands in the chat', async () => {
  await phone.files.copyAsset('default_character_img.jpg', '/temporary/photo.jpg');
  const session = await open(await newChat());
  session.store.setState({ attachedImage: 'file:///temporary/photo.jpg' });
  await say(session, 'Look');
  server.willAnswer({ status: 429, body: 'busy' });
  await say(session, 'Who is it?');
  expect(alerts).toHaveBeenLastCalledWith('Error sending message', '429 busy');
  await say(session, 'Who is it?');
  // Two messages come before the turn with the photo, so the third is taken.
  const [, , photo] = server.requests.at(-1)?.body.messages ?? [];
  expect(photo).toEqual({
    role: 'user',
    content: [
      { type: 'text', text: 'Look' },
      { type: 'image_url', image_url: { url: expect.stringMatching(/^data:image/) } },
    ],
  });
});
