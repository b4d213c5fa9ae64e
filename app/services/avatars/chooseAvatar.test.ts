/*
 * Checks with a table which figure follows from a chat's two backgrounds: a user's own file wins
 * over a "rive-" background, that one wins over a "live2d-" one, and ".RIV" in capitals doesn't
 * count.
 */
import { expect, test } from 'vitest';
import { chooseAvatar } from './chooseAvatar.ts';

test.each([
  ['none', undefined, null],
  ['rive-davuz', 'live2d-mao', { kind: 'rive', source: 'figures/davuz.riv' }],
  ['rive-davuz', 'my fox.riv', { kind: 'rive', source: 'file:///documents/user-characters/my fox.riv' }],
  ['characters/kip_chatbg.jpg', 'fox.RIV', null],
  ['file:///documents/a.jpg', 'live2d-mao', { kind: 'live2d', model: 'mao' }],
])('a chat with the backgrounds "%s" and "%s" shows the correct avatar', (chatBackgroundImage, animated, avatar) => {
  expect(chooseAvatar({ chatBackgroundImage, chatBackgroundAnimatedImage: animated })).toEqual(avatar);
});
