import type { ReactNode } from 'react';
import { Modal, ScrollView, StyleSheet, View } from 'react-native';
import { Button } from '../../../design/Button.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { colour, fadeEdges, radius, shade, space } from '../../../design/theme.ts';
import { LocalisedText } from '../../components/text/LocalisedText.tsx';
import { t } from '../../i18n/translation.ts';
import type { Character } from '../../models/characters/Character.ts';
import type { CharacterStatistics } from '../../services/characters/list/readStatistics.ts';
import { useStatistics } from './useStatistics.ts';

interface Props {
  character: Character;
  /** `isContinued` is true for continuing the last chat. */
  onStartChat: (isContinued: boolean) => void;
  onClose: () => void;
  children: (statistics: CharacterStatistics) => ReactNode;
}

/** The sheet of the selected character, with buttons for a new chat and the last one. The more likely one is blue. */
export function CharacterSheet({ character, onStartChat, onClose, children }: Props) {
  const statistics = useStatistics(character);
  const hasChats = statistics.chats > 0;
  return (
    <Modal transparent visible animationType="fade" onRequestClose={onClose} aria-label={character.charCard.data.name}>
      <View style={styles.panel}>
        <View style={styles.head}>
          <LocalisedText as="heading" role="heading" aria-level={1} style={styles.title}>
            Overview
          </LocalisedText>
          <IconButton icon="ph:x" label={t('Close')} size={18} touchMargin={4} onPress={onClose} style={styles.close} />
        </View>
        <ScrollView style={styles.scroller} contentContainerStyle={styles.content}>
          {children(statistics)}
        </ScrollView>
        <View style={styles.buttons}>
          <Button
            share
            kind={hasChats ? 'quiet' : 'main'}
            icon="ph:chat-circle-text"
            onPress={() => onStartChat(false)}
          >
            {t('New Chat')}
          </Button>
          <Button share kind={hasChats ? 'main' : 'quiet'} icon="ph:play-fill" onPress={() => onStartChat(true)}>
            {t('Continue Chat')}
          </Button>
        </View>
      </View>
    </Modal>
  );
}

const styles = StyleSheet.create({
  panel: {
    flex: 1,
    marginTop: 80,
    borderTopLeftRadius: radius.xl,
    borderTopRightRadius: radius.xl,
    borderTopWidth: 1,
    borderTopColor: colour.hairline,
    backgroundColor: shade(0.5),
    backdropFilter: 'blur(10px)',
  },
  head: { flexDirection: 'row', alignItems: 'center', minHeight: 60, paddingLeft: space.xl, paddingRight: space.l },
  title: { flex: 1 },
  close: { width: 36, height: 36, backgroundColor: colour.raised },
  scroller: { flex: 1, ...fadeEdges(12, 28) },
  content: { paddingTop: space.m, paddingHorizontal: space.xl, paddingBottom: space.xxl },
  buttons: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: space.m,
    paddingHorizontal: space.xl,
    paddingBottom: space.xl,
  },
});
