/*
 * Drives the alerts in a rendered page and checks which answer each way of closing them gives. The
 * tests share one set of alerts and so one queue, where a dialog left open would hold up the tests
 * after it. They use real time, with pauses matched to the delays for typing and for early
 * presses.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { createAlerts } from './alerts.tsx';
import { connection } from './connection.ts';

const alerts = createAlerts();
const wait = (ms: number) => act(() => new Promise((resolve) => setTimeout(resolve, ms)));
const settle = () => wait(20);
/** Until an alert takes presses: it must be drawn first. */
const rest = async () => {
  await settle();
  await wait(550);
};
const button = (name: string) => screen.getByRole('button', { name });

async function pressEscape(): Promise<void> {
  fireEvent.keyDown(document, { key: 'Escape' });
  await settle();
}

test('alerts wait for each other, and give the index of the pressed button', async () => {
  const first = alerts.show('First', 'One sentence.', [{ text: 'No', style: 'cancel' }, { text: 'Yes' }]);
  const second = alerts.show('Second');
  await rest();
  expect(screen.queryByText('Second')).toBeNull();
  fireEvent.click(button('Yes'));
  await rest();
  expect(await first).toBe(1);
  fireEvent.click(button('OK'));
  await settle();
  expect(await second).toBe(0);
});

test('a press that comes at once was meant for what lay there before', async () => {
  let answer: number | undefined;
  alerts.show('Delete everything?', undefined, [{ text: 'Delete' }], { cancelable: true }).then((index) => {
    answer = index;
  });
  await settle();
  // The browser makes a click of the key unless that is prevented.
  expect(fireEvent.keyDown(button('Delete'), { key: 'Enter' })).toBe(false);
  expect(button('Delete').getAttribute('aria-disabled')).toBeNull();
  await pressEscape();
  // Neither Enter nor Escape has answered in the first moments, while the same button works after
  // the pause.
  expect(answer).toBeUndefined();
  await rest();
  fireEvent.click(button('Delete'));
  await settle();
  expect(answer).toBe(0);
});

// The last two values are `cancelable` and the expected answer, where undefined means that the
// alert stays open. In the fourth row, false outweighs the cancel button. In the fifth, no button
// has the cancel style, so there is nothing for Escape to choose.
test.each([
  ['with one button counts as that button', [{ text: 'OK' }], false, 0],
  ['with a choice is no answer where that is allowed', [{ text: 'No' }, { text: 'Yes' }], true, -1],
  ['with a choice presses the button that cancels', [{ text: 'No', style: 'cancel' }, { text: 'Yes' }], undefined, 0],
  ['that must be answered does nothing', [{ text: 'No', style: 'cancel' }, { text: 'Yes' }], false, undefined],
  ['with two ways on does nothing', [{ text: 'No' }, { text: 'Yes' }], undefined, undefined],
] as const)('Escape on an alert %s', async (_, buttons, cancelable, expected) => {
  let answer: number | undefined;
  const shown = alerts.show('Sure?', undefined, [...buttons], { cancelable }).then((index) => {
    answer = index;
  });
  await rest();
  await pressEscape();
  expect(answer).toBe(expected);
  // Closes the alert that Escape left open; otherwise `shown` would never resolve.
  if (expected === undefined) fireEvent.click(button('No'));
  await shown;
});

test('an alert waits until the user stops typing, and gives the focus to its chosen button', async () => {
  const type = () => fireEvent(document.body, new InputEvent('input', { bubbles: true }));
  type();
  const shown = alerts.show('Saved data found', '', [{ text: 'Cancel' }, { text: 'Load', autoFocus: true }]);
  await wait(350);
  type();
  await wait(350);
  // It is 700 ms since the first input but only 350 since the second, so the required 500 have
  // begun anew. The next 250 bring it to 600, which leaves room for the polling every 50 ms.
  expect(screen.queryByRole('dialog')).toBeNull();
  await wait(250);
  expect(document.activeElement).toBe(button('Load'));
  await rest();
  fireEvent.click(button('Load'));
  expect(await shown).toBe(1);
});

test('an alert is named, and its message is read with it', async () => {
  const shown = alerts.show('No room', 'Delete a model first.');
  await rest();
  const dialog = screen.getByRole('dialog', { name: 'No room' });
  const described = document.getElementById(dialog.getAttribute('aria-describedby') ?? '');
  expect(described?.textContent).toBe('Delete a model first.');
  fireEvent.click(button('OK'));
  await shown;
});

test('a prompt gives its text with the pressed button', async () => {
  const answer = alerts.prompt('Name', undefined, { text: 'Old', buttons: [{ text: 'Cancel' }, { text: 'Save' }] });
  await rest();
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'New' } });
  fireEvent.click(button('Save'));
  expect(await answer).toEqual({ button: 1, text: 'New' });
});

test.each(['lost', 'replaced'] as const)(
  'a page whose device is %s has a notice, and no alert over it',
  async (state) => {
    const before = connection.state;
    connection.state = state;
    // An alert that did open would stay unanswered, so `rest` would win the race with undefined.
    expect(await Promise.race([alerts.show('Error', "Veyra isn't running."), rest()])).toBe(-1);
    connection.state = before;
  },
);
