import { afterEach, expect, test, vi } from 'vitest';
import { interfaceLanguage, loadTranslations, setInterfaceLanguage, t, tA } from './translation.ts';

vi.mock('./TRANSLATIONS.ts', () => ({
  TRANSLATIONS: {
    es: async () => ({
      Save: 'Guardar',
      Empty: '',
      'Delete ({{count}})': 'Eliminar ({{count}} de {{count}})',
      'DreamAppScreen.name': 'Sueño',
    }),
  },
}));

afterEach(() => setInterfaceLanguage('en'));

async function speakSpanish(): Promise<void> {
  await loadTranslations('es');
  setInterfaceLanguage('es');
}

test.each([
  ['Save', undefined, 'Guardar'],
  ['Close', undefined, 'Close'],
  ['Empty', undefined, 'Empty'],
  ['constructor', undefined, 'constructor'],
  ['Delete ({{count}})', undefined, 'Eliminar ({{count}} de {{count}})'],
  ['Delete ({{count}})', { count: 3, other: 'x' }, 'Eliminar (3 de 3)'],
  ['Hello {{name}}', { name: "$& $'" }, "Hello $& $'"],
])('%s with %o', async (key, parameters, text) => {
  await speakSpanish();
  expect(t(key, parameters)).toBe(text);
});

test('a mini-app has English texts until its table says otherwise', async () => {
  expect(tA('DreamAppScreen', 'name')).toBe('Dream');
  await speakSpanish();
  expect(tA('DreamAppScreen', 'name')).toBe('Sueño');
});

test('a language without a table is English', async () => {
  await loadTranslations('de');
  setInterfaceLanguage('de');
  expect([interfaceLanguage(), t('Save')]).toEqual(['en', 'Save']);
});
