/*
 * Draws a sample settings page out of the app's own controls, with made-up labels around the real
 * character list. Three controls are live: the haptics switch, the character choice and the filter
 * pills take their value from state in the component and hand changes back through its setters.
 * The other rows get fixed values and an empty handler. The state lasts as long as the component
 * is mounted.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { ActionRow } from '../../../app/components/controls/ActionRow.tsx';
import { CharacterChoice } from '../../../app/components/controls/CharacterChoice.tsx';
import { FilterPill } from '../../../app/components/controls/FilterPill.tsx';
import { NumberRow } from '../../../app/components/controls/NumberRow.tsx';
import { SwitchRow } from '../../../app/components/controls/SwitchRow.tsx';
import { Body } from '../../../app/components/layout/Body.tsx';
import { Group } from '../../../app/components/layout/Group.tsx';
import { Header } from '../../../app/components/layout/Header.tsx';
import { Help } from '../../../app/components/layout/Help.tsx';
import { Screen } from '../../../app/components/layout/Screen.tsx';
import { Section } from '../../../app/components/layout/Section.tsx';
import { CHARACTERS } from '../../../app/models/characters/CHARACTERS.ts';

/**
 * Stands in wherever a control takes a handler but the page has nothing to do. The context length
 * therefore stays at its fixed "4096".
 */
const nothing = () => {};
const CONTEXT =
  'How much of a talk the model can see at once. A longer context needs more memory, and the first word of a reply comes later. Most phones are well served by 4096.';
/**
 * Each string is the pill's React key, its text and its entry in the chosen list at once, so the
 * strings must differ from one another.
 */
const SORTS = ['Newest', 'Oldest', 'Name', 'Favourites'];

/** What settings and filters are put together from. */
export function Settings() {
  const [on, setOn] = useState(true);
  // Holds an id, not a character. With fewer than two characters the optional access gives
  // undefined, and the page starts with no choice instead of throwing.
  const [face, setFace] = useState(CHARACTERS[1]?.id);
  const [sorts, setSorts] = useState(['Name']);
  // Builds a new array both ways, because React skips the redraw when it gets the same array back.
  // From ['Name'], pressing Newest gives ['Name', 'Newest'], and pressing Name then leaves
  // ['Newest']. The last pill can be switched off too, which leaves an empty list.
  const toggle = (sort: string) =>
    setSorts(sorts.includes(sort) ? sorts.filter((other) => other !== sort) : [...sorts, sort]);
  return (
    <Screen picture="characters/veyra_bg.jpg" cover={0.5}>
      <Header title="Settings" text="Groups, rows and help" onBack={nothing} />
      <Body>
        <Section title="Chat">
          <Group>
            <SwitchRow label="Haptics" text="A light touch with each word" value={on} onValueChange={setOn} />
            <View>
              <NumberRow label="Context length" value="4096" onChangeText={nothing} />
              <Help>{CONTEXT}</Help>
            </View>
          </Group>
        </Section>
        <Section title="Backup">
          <Group>
            <ActionRow lead="ph:export" label="Back up everything" text="One file with all chats" onPress={nothing} />
            <ActionRow busy lead="ph:download-simple" label="Restoring..." onPress={nothing} />
            <ActionRow danger lead="ph:trash" label="Delete all chats" onPress={nothing} />
            <ActionRow opens lead="ph:wrench" label="Advanced settings" onPress={nothing} />
          </Group>
        </Section>
        <Section title="Default character">
          <CharacterChoice label="Default character" characters={CHARACTERS} chosen={face} onChoose={setFace} />
        </Section>
        <Section title="Filters">
          <View style={{ flexDirection: 'row', flexWrap: 'wrap', gap: 8 }}>
            {SORTS.map((sort) => (
              <FilterPill key={sort} on={sorts.includes(sort)} onPress={() => toggle(sort)}>
                {sort}
              </FilterPill>
            ))}
          </View>
        </Section>
      </Body>
    </Screen>
  );
}
