import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { createAlerts } from './alerts.tsx';

const alerts = createAlerts();
const settle = () => act(() => new Promise((resolve) => setTimeout(resolve, 20)));
const button = (name: string) => screen.getByRole('button', { name });

test('alerts wait for each other, and give the index of the pressed button', async () => {
  const first = alerts.show('First', 'One sentence.', [{ text: 'No', style: 'cancel' }, { text: 'Yes' }]);
  const second = alerts.show('Second');
  await settle();
  expect(screen.queryByText('Second')).toBeNull();
  fireEvent.click(button('Yes'));
  await settle();
  expect(await first).toBe(1);
  fireEvent.click(button('OK'));
  await settle();
  expect(await second).toBe(0);
});

test('only a cancelable alert closes without a button', async () => {
  const firm = alerts.show('Firm');
  await settle();
  fireEvent.keyDown(document, { key: 'Escape' });
  await settle();
  fireEvent.click(button('OK'));
  await settle();
  expect(await firm).toBe(0);

  const soft = alerts.show('Soft', undefined, undefined, { cancelable: true });
  await settle();
  fireEvent.keyDown(document, { key: 'Escape' });
  await settle();
  expect(await soft).toBe(-1);
});

test('a prompt gives its text with the pressed button', async () => {
  const answer = alerts.prompt('Name', undefined, { text: 'Old', buttons: [{ text: 'Cancel' }, { text: 'Save' }] });
  await settle();
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'New' } });
  fireEvent.click(button('Save'));
  expect(await answer).toEqual({ button: 1, text: 'New' });
});
