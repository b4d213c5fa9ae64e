/*
 * Lets the user set how often characters write first, choose which of them may, and see what is
 * scheduled. `DreamSettings` owns the data and the work: the screen loads it on mount, calls its
 * methods on input and renders whatever its store then holds. The characters are split into
 * allowed and other ones on each render, so a toggle moves a face from one section to the other
 * without local state. Controls for the frequency are there at once, while the sections below wait
 * for the load.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { Text } from '../../../design/Text.tsx';
import { space } from '../../../design/theme.ts';
import { Choices } from '../../components/controls/Choices.tsx';
import { Body } from '../../components/layout/Body.tsx';
import { Group } from '../../components/layout/Group.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { IdleHint } from '../../components/layout/IdleHint.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { Section } from '../../components/layout/Section.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { UninterruptibleProcessingBottomSheet } from '../../components/overlays/UninterruptibleProcessingBottomSheet.tsx';
import { t } from '../../i18n/translation.ts';
import { DreamSettings } from '../../services/dreams/DreamSettings.ts';
import { humaniseDate } from '../../services/utils/dates.ts';
import { Writers } from './Writers.tsx';

/**
 * Labels and explanations by stored frequency. The texts go through `t` when drawn. The times in
 * them are wording for the user; changing them here does not change the schedule.
 */
const FREQUENCIES = {
  frequent: { label: 'Frequent', text: 'Characters will send you messages every 1-3 hours.' },
  moderate: { label: 'Moderate', text: 'Characters will send you messages every 3 hours to 1 day.' },
  sporadic: { label: 'Sporadic', text: 'Characters will send you messages every 1 day to 1 week.' },
} as const;
/**
 * The literal array fixes the order of the choices, and `as const` keeps each value one of the
 * three keys. 'moderate' becomes an entry with value 'moderate', label 'Moderate' and its text.
 */
const CHOICES = (['frequent', 'moderate', 'sporadic'] as const).map((value) => ({ value, ...FREQUENCIES[value] }));

/** Which characters may write first, how often, and the scheduled messages. */
export default function DreamAppScreen({ navigation }: ScreenProps<'DreamAppScreen'>) {
  const [dreams] = useState(() => new DreamSettings());
  // `isLoaded` holds back the character and schedule sections, so their "none" notices do not
  // appear before the data is there.
  const { isLoaded, frequency, characters, allowedIds, scheduled, unread, needsModel, isBusy, status } = useStore(
    dreams.state,
  );
  // `void` makes the arrow return undefined. Without it the promise would be returned to React,
  // which expects a cleanup function or nothing.
  useEffect(() => void dreams.load(), [dreams]);
  // Filtering the characters keeps their own order, not that of the ids: with characters a, b, c
  // and ids c, a this gives a, c. An id without a character draws no face.
  const allowed = characters.filter(({ id }) => allowedIds.includes(id));
  // The exact opposite of the filter above, so a character stands in one of the two sections and
  // not in both.
  const others = characters.filter(({ id }) => !allowedIds.includes(id));
  // Serves both sections. The id is enough, as the service decides from its own state whether this
  // adds or removes.
  const toggle = (id: string) => void dreams.toggleAllowedProactiveCharacter(id);
  // Undefined when the frequency has no entry in the table; the explanation is then left out.
  const explanation = FREQUENCIES[frequency]?.text;
  // The blocking sheet needs a status text besides the busy flag. While there is work but no
  // status, just the button shows it. Names in `unread` each get a notice that their next message
  // waits until the last one is read.
  return (
    <Screen picture="apps/dream/thumbnail.jpg" focus="80%" cover={0.7}>
      <Header title={t('Dream')} text={t('Characters have thoughts outside of chatting')} onBack={navigation.goBack} />
      <Body>
        <View style={styles.part}>
          <Hint>
            {t(
              'The Dream app allows characters to have thoughts and actions outside of conversations. Characters may proactively continue your conversations, ask questions, or share their thoughts with you throughout the day.',
            )}
          </Hint>
          <IdleHint />
          <Choices
            label={t('Frequency')}
            options={CHOICES.map(({ value, label }) => ({ value, label: t(label) }))}
            value={frequency}
            onChange={(value) => void dreams.setProactiveChatFrequency(value)}
          />
          {explanation ? <Text as="note">{t(explanation)}</Text> : null}
          <Button busy={isBusy} onPress={() => void dreams.scheduleDreams()}>
            {t('Schedule Dreams Now')}
          </Button>
        </View>
        {isLoaded ? (
          <>
            <Section title={t('Allowed Characters')}>
              {needsModel ? (
                <Hint tone="warning">{t('Characters need a model on this device to write first.')}</Hint>
              ) : null}
              {allowedIds.length ? null : (
                <Text as="note">{t('No characters are allowed to proactively chat with you.')}</Text>
              )}
              <Writers allowed characters={allowed} onPress={toggle} />
            </Section>
            <Section title={t('All Characters')}>
              <Writers characters={others} onPress={toggle} />
            </Section>
            <Section title={t('Scheduled Dreams')}>
              {unread.map((name) => (
                <Hint key={name}>
                  {t('{{name}} has written to you. The next message comes once you have read this one.', { name })}
                </Hint>
              ))}
              {scheduled.length ? (
                <Group>
                  {scheduled.map(({ id, characterName, timestamp }) => (
                    <View key={id} style={styles.dream}>
                      <Text as="label">{characterName}</Text>
                      <Text as="note">{humaniseDate(timestamp)}</Text>
                    </View>
                  ))}
                </Group>
              ) : (
                <Text as="note">{t('No dreams are currently scheduled.')}</Text>
              )}
            </Section>
          </>
        ) : null}
      </Body>
      {isBusy && status ? <UninterruptibleProcessingBottomSheet status={status} /> : null}
    </Screen>
  );
}

/**
 * The name and the date stand at opposite ends of a line. With `flexWrap` the date moves to a
 * second line when a long name leaves no room.
 */
const styles = StyleSheet.create({
  part: { gap: space.l },
  dream: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'space-between',
    columnGap: space.m,
    paddingVertical: space.xs,
  },
});
