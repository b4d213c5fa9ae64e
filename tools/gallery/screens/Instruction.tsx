/*
 * Shows the dialog for adding an instruction, open over a short chat. The room's add button opens
 * it again after it was closed. The text lives beside the open flag and not in the dialog.
 */
import { useState } from 'react';
import { Button } from '../../../app/components/Button.tsx';
import { Dialog } from '../../../app/components/Dialog.tsx';
import { Field } from '../../../app/components/Field.tsx';
import { Bubble } from './Bubble.tsx';
import { Room } from './Room.tsx';

export function Instruction() {
  // A controlled value: typing goes through the setter and comes back to the field. Closing
  // doesn't touch it, so the next opening shows the text as it was last edited.
  const [text, setText] = useState('Answer in Italian first, then in English. Keep it short.');
  const [open, setOpen] = useState(true);
  // Shared by Cancel, Save and the dialog's own close; all three just hide the dialog.
  const close = () => setOpen(false);
  return (
    <>
      <Room name="Isabella" picture="characters/isabella_bg.jpg" onAdd={() => setOpen(true)}>
        <Bubble name="Me" text="Somewhere with a view." />
        <Bubble
          name="Isabella"
          picture="characters/isabella.jpg"
          text="I know just the roof. Bring a jacket, the wind up there has **opinions**."
        />
      </Room>
      <Dialog
        icon="ph:note-pencil"
        title="Add Instruction"
        visible={open}
        onClose={close}
        actions={
          <>
            <Button kind="quiet" share onPress={close}>
              Cancel
            </Button>
            <Button share onPress={close}>
              Save
            </Button>
          </>
        }
      >
        <Field
          autoFocus
          multiline
          value={text}
          onChangeText={setText}
          placeholder="Give instructions for the next response"
        />
      </Dialog>
    </>
  );
}
