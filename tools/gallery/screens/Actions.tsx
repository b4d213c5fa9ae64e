/*
 * Shows the chat with its action sheet already open. The sheet is a sibling of the room, not one
 * of its children, because the room turns its children into messages. The room's add button and
 * the sheet's close handler work on the same open flag, so the sheet can be closed and brought
 * back.
 */
import { useState } from 'react';
import { BottomSheet } from '../../../app/components/BottomSheet.tsx';
import { TileGrid } from '../../../app/components/Tile.tsx';
import { Bubble } from './Bubble.tsx';
import { Room } from './Room.tsx';

/**
 * Spread into her bubbles so that name and picture stay together. The picture also picks the
 * bubble colour, which is why the "Me" bubbles go without one.
 */
const isabella = { name: 'Isabella', picture: 'characters/isabella.jpg' };

export function Actions() {
  const [open, setOpen] = useState(true);
  // Kept here beside the open flag, so the tile still shows the chosen setting after the sheet was
  // closed and opened again. It is the one tile with a press handler; the others are there for
  // their looks.
  const [speaks, setSpeaks] = useState(true);
  return (
    <>
      <Room name="Isabella" picture="characters/isabella_bg.jpg" onAdd={() => setOpen(true)}>
        <Bubble
          {...isabella}
          text="*She shakes the rain from her umbrella.* There you are! The bakery saved us two **cornetti**. Now tell me: did you get the job?"
        />
        <Bubble name="Me" text="I start on Monday!" />
        <Bubble
          {...isabella}
          text="*She almost drops the umbrella.* Monday! Then today we celebrate. First coffee, then the long way home along the water, and you tell me everything twice."
        />
        <Bubble name="Me" text="Twice? Deal." />
      </Room>
      <BottomSheet title="Chat Actions" visible={open} snapPoints={[0.5, 0.8]} onClose={() => setOpen(false)}>
        <TileGrid
          tiles={[
            { icon: 'ph:image', label: 'Image' },
            { icon: 'ph:camera', label: 'Camera' },
            { icon: 'ph:file-text', label: 'File' },
            { icon: 'ph:books', label: 'Reference' },
            { icon: 'ph:microphone', label: 'Push to Talk' },
            { icon: 'ph:lightning', label: 'Quick Prompts', disabled: true },
            { icon: 'ph:speaker-high', label: 'Speak Responses', on: speaks, onPress: () => setSpeaks(!speaks) },
            { icon: 'ph:note-pencil', label: 'Add Instruction' },
          ]}
        />
      </BottomSheet>
    </>
  );
}
