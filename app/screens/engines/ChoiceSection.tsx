/*
 * Shows a settings section with two cards: one adds an entry, the other shows the entry in use.
 * The open state of the choice lives here and reaches the caller only through the arguments of the
 * `sheet` callback, so the caller decides what opens while this component decides when.
 * `ChoiceSheet` passes its props on to a `BottomSheet` and spaces its children as a list, so a
 * caller can spread those arguments into it.
 */
import { type ComponentProps, type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { IconButton } from '../../../design/IconButton.tsx';
import { colour, space } from '../../../design/theme.ts';
import { Card } from '../../components/layout/Card.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { BottomSheet } from '../../components/overlays/BottomSheet.tsx';
import { t } from '../../i18n/translation.ts';

interface Props {
  title: string;
  tags?: string[];
  add: { title: string; detail: string; onPress: () => void };
  inUse: { picture: ReactNode; title: string; detail: string };
  /** The other choices: a `ChoiceSheet`, or another window. */
  sheet: (state: { visible: boolean; onClose: () => void }) => ReactNode;
  /** The editors. */
  children?: ReactNode;
}

/** What is in use; one card adds another, and the other card opens the choice. */
export function ChoiceSection({ title, tags, add, inUse, sheet, children }: Props) {
  // `sheet` is called on each render, even while this is false, so what it returns stays mounted
  // and can animate in and out by `visible`.
  const [isChoosing, setChoosing] = useState(false);
  // Shared by the card and its swap button, so pressing either one opens the same choice.
  const choose = () => setChoosing(true);
  return (
    <Section title={title} tags={tags}>
      <Card adds lead="ph:plus" {...add} />
      <Card
        chosen
        lead={inUse.picture}
        title={inUse.title}
        detail={inUse.detail}
        end={
          <IconButton
            icon="ph:swap"
            label={`${t('Switch')}: ${title}`}
            size={22}
            color={colour.primary}
            style={styles.switch}
            onPress={choose}
          />
        }
        onPress={choose}
      />
      {sheet({ visible: isChoosing, onClose: () => setChoosing(false) })}
      {children}
    </Section>
  );
}

/** A sheet for a list of `ChoiceCard`. */
export const ChoiceSheet = ({ children, ...sheet }: ComponentProps<typeof BottomSheet>) => (
  <BottomSheet {...sheet}>
    <View style={styles.list}>{children}</View>
  </BottomSheet>
);

const styles = StyleSheet.create({ switch: { backgroundColor: colour.tint }, list: { gap: space.m } });
