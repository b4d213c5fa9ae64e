/*
 * Checks how long the draft of an edited message lives, by typing into the real dialog and then
 * beginning the same edit again.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { beginEdit } from '../Edits.ts';
import { EditMessage } from './EditMessage.tsx';

const edit = (key: string, timestamp = 5) => beginEdit({ key, timestamp }, 'Hello');

function type(text: string, timestamp = 5) {
  const shown = render(
    <EditMessage visible edit={edit('new', timestamp)} onClose={() => {}} onSave={async () => true} />,
  );
  fireEvent.change(screen.getByRole('textbox'), { target: { value: text } });
  return shown;
}

test('an edit goes on after its chat was closed, but not after "Cancel" or in another message', () => {
  type('Hello you').unmount();
  // The draft was typed under the key "new" and is found under "7", because the timestamp 5 is the
  // same. Timestamp 6 starts from the original text.
  expect([edit('7').edited, edit('8', 6).edited]).toEqual(['Hello you', 'Hello']);

  type('Hello all', 6);
  // `dispatchEvent` returns false when a listener has prevented the default, which is how a page
  // asks before it reloads.
  const asksBeforeReload = () => !dispatchEvent(new Event('beforeunload', { cancelable: true }));
  expect(asksBeforeReload()).toBe(true);
  fireEvent.click(screen.getByText('Cancel'));
  expect(asksBeforeReload()).toBe(false);
  expect([edit('7').edited, edit('8', 6).edited]).toEqual(['Hello you', 'Hello']);
});
