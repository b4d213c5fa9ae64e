import { expect, test } from 'vitest';
import { findTranslations, loadTranslations, translate, translateApp } from './translation.ts';

const table = { Save: 'Guardar', Empty: '', 'Delete ({{count}})': 'Eliminar ({{count}} de {{count}})' };

test.each([
  ['Save', undefined, 'Guardar'],
  ['Close', undefined, 'Close'],
  ['Empty', undefined, 'Empty'],
  ['constructor', undefined, 'constructor'],
  ['Delete ({{count}})', undefined, 'Eliminar ({{count}} de {{count}})'],
  ['Delete ({{count}})', { count: 3, other: 'x' }, 'Eliminar (3 de 3)'],
  ['Hello {{name}}', { name: "$& $'" }, "Hello $& $'"],
])('%s with %o', (key, parameters, text) => {
  expect(translate(table, key, parameters)).toBe(text);
});

test('a mini-app has English texts until its table says otherwise', () => {
  expect(translateApp({}, 'DreamAppScreen', 'name')).toBe('Dream');
  expect(translateApp({ 'DreamAppScreen.name': 'Sueño' }, 'DreamAppScreen', 'name')).toBe('Sueño');
});

test('languages without a table have none', async () => {
  await Promise.all(['de', 'es'].map(loadTranslations));
  expect(findTranslations('de')).toBeUndefined();
  expect(findTranslations('es')?.Cancel).toBe('Cancelar');
});
