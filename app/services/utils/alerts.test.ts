/*
 * Compares whole French results of `translateError` for English messages of the device. Hosts,
 * file names, status codes and whatever follows a known beginning must come through unchanged. The
 * last test takes the same path through `tell`, up to the call that shows the alert.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { loadTranslations, setInterfaceLanguage } from '../../i18n/translation.ts';
import { tell, translateError } from './alerts.ts';

beforeAll(async () => {
  await loadTranslations('fr');
  setInterfaceLanguage('fr');
});
afterAll(() => setInterfaceLanguage('en'));

// "The server answered 404 Not Found" keeps "404" as the placeholder's value and " Not Found" as
// the rest. "It took too long." stays English, because "It" has no dot, colon or digit and so
// can't be a host.
test.each([
  ['api.test:80 broke the connection', 'api.test:80 a coupé la connexion'],
  ['api.test does not answer\n\nMore.', 'api.test ne répond pas\n\nMore.'],
  ['api.test does not answer as a web server', 'api.test ne répond pas comme un serveur web'],
  ['The server answered 404 Not Found', 'Le serveur a répondu 404 Not Found'],
  ["Veyra isn't running.", 'Veyra n’est pas lancée.'],
  ['No space left', 'Il n’y a plus de place'],
  ['tiny.gguf does not exist', 'tiny.gguf n’existe pas'],
  ['The archive is damaged: a/b.txt', 'L’archive est endommagée: a/b.txt'],
  [
    'The model /a/b_c.onnx is damaged. Try to install it again.',
    'Le modèle /a/b_c.onnx est endommagé. Essaie de le réinstaller.',
  ],
  ['401 Go away', '401 Go away'],
  ['It took too long.', 'It took too long.'],
])('"%s" is told as "%s"', (message, told) => expect(translateError(new Error(message))).toBe(told));

test("an alert translates the device's messages", () => {
  // `tell` calls `catch` on the result, so the mock must return a promise.
  const show = vi.spyOn(phone.alerts, 'show').mockResolvedValue(0);
  tell('Error', 'api.test does not answer');
  expect(show).toHaveBeenCalledExactlyOnceWith('Erreur', 'api.test ne répond pas');
});
