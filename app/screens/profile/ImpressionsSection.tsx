/*
 * Lets the user pick a character, read that character's impression of them and reset it. An
 * Impressions object, created once per mount, is filled by its read method after the first render.
 * Choosing and resetting are passed to that object, and the section redraws from its store.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space } from '../../../design/theme.ts';
import { CharacterChoice } from '../../components/controls/CharacterChoice.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { t } from '../../i18n/translation.ts';
import { Impressions } from '../../services/profile/Impressions.ts';

/** Renders nothing if no character has an impression of the user. */
export function ImpressionsSection() {
  const [own] = useState(() => new Impressions());
  const { characters, impressions, selected } = useStore(own.state);
  // The void keeps read's result away from React, which would otherwise take it for a cleanup
  // function.
  useEffect(() => void own.read(), [own]);
  // Has to stay below the hooks, because React needs the same hooks to run on each render, whether
  // or not there are characters.
  if (!characters.length) return null;
  const name = selected?.charCard.data.name ?? '';
  // Undefined when the list has no entry for the selected character. The panel tests it with ||,
  // so an empty impression leads to the same hint.
  const impression = impressions.find(({ characterId }) => characterId === selected?.id)?.impression;
  const title = t('Character Impressions of You');
  return (
    <Section title={title}>
      <CharacterChoice label={title} characters={characters} chosen={selected?.id} onChoose={(id) => own.select(id)} />
      {selected ? (
        <>
          <View style={styles.panel} aria-live="polite">
            <Text as="label">{`${name}${t("'s impression of you...")}`}</Text>
            <Text as="note" style={styles.words}>
              {impression ||
                t('{{name}} does not know you enough to have an impression yet. Talk to them more!', { name })}
            </Text>
          </View>
          <Button soft kind="danger" icon="ph:arrow-counter-clockwise" onPress={() => void own.reset()}>
            {t('Reset Impression')}
          </Button>
        </>
      ) : null}
    </Section>
  );
}

const styles = StyleSheet.create({
  panel: {
    gap: 6,
    padding: space.l,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.glass,
  },
  words: { fontStyle: 'italic' },
});
