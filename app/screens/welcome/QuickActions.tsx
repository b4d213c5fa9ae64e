/*
 * Offers what can be done with a text from another app: the stored actions first, if there are
 * any, then four templates built from the default ones. Nothing is drawn until the stored actions
 * have been read or reading them has failed. A tap looks up the action's character in the shared
 * home store, prepares the chat, closes the dialog and then hands the chat's parameters to onChat.
 */
import { useEffect, useRef, useState } from 'react';
import { Modal, ScrollView, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Icon, type IconName } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, shade, space } from '../../../design/theme.ts';
import { AppIcon } from '../../components/pictures/AppIcon.tsx';
import { Portrait } from '../../components/pictures/Portrait.tsx';
import { LocalisedText } from '../../components/text/LocalisedText.tsx';
import { t } from '../../i18n/translation.ts';
import { QUICK_ACTIONS_APP } from '../../models/apps/VEYRA_APPS.ts';
import { DEFAULT_QUICK_ACTIONS } from '../../models/quickActions.ts';
import type { ChatScreenParams } from '../../services/chat/ChatScreenParams.ts';
import { Database } from '../../services/database/Database.ts';
import type { QuickAction } from '../../services/database/QuickActionTable.ts';
import { tellError } from '../../services/utils/alerts.ts';
import { truncate } from '../../services/utils/text.ts';
import { home, refreshHome } from '../../services/welcome/home.ts';
import { characterOf, openQuickActionChat } from '../../services/welcome/quickActionChat.ts';

interface Props {
  /** A text that was shared or selected in another app. */
  text: string;
  /**
   * Called on Cancel, when the system asks the dialog to close, and after a chat has been
   * prepared.
   */
  onClose: () => void;
  /**
   * Called after onClose, and only if the chat could be prepared.
   */
  onChat: (params: ChatScreenParams) => void;
}

/**
 * Taken by position: if the order of DEFAULT_QUICK_ACTIONS changes, the labels and icons below end
 * up on the wrong prompts.
 */
const [summarise, explain, remind, search] = DEFAULT_QUICK_ACTIONS;
/**
 * Labels and prompts stay untranslated here. The label is translated when drawn and also serves as
 * the React key, so it must be unique; the prompt is translated when tapped.
 */
const TEMPLATES: [label: string, icon: IconName, action: QuickAction][] = [
  ['Summarise this', 'ph:book-open', summarise],
  ['Explain this', 'ph:lightbulb', explain],
  ['Remind me about this in a few hours', 'ph:calendar-blank', remind],
  ['Search the web for more info', 'ph:globe', search],
];

/** Asks what to do with a text from another app. */
export function QuickActions({ text, onClose, onChat }: Props) {
  // Undefined means still loading, an empty list means there are no actions to show. Only the
  // latter lets the dialog appear.
  const stored = useStoredActions(text);
  const known = useStore(home);
  // A ref and not a state, because it has to change at once: a second tap may come before the next
  // render.
  const opening = useRef(false);
  // The home screen, which loads these, may not have been opened yet.
  useEffect(() => void refreshHome(), []);

  const startQAChat = async (action: QuickAction) => {
    // Without a character, for instance while the home store is still loading, the tap does
    // nothing and can be repeated.
    const character = characterOf(action, known);
    // Ignores a second tap while the chat is being opened.
    if (!character || opening.current) return;
    // Must be set before the first await, or a second tap could get past the check in the
    // meantime.
    opening.current = true;
    try {
      const params = await openQuickActionChat(action, text, character);
      onClose();
      // The zero delay puts onChat behind the current call stack, so onClose has done its part
      // before the chat is opened.
      setTimeout(() => onChat(params), 0);
    } catch (error) {
      // Only a failure allows another attempt. After a success the flag stays set, as the dialog
      // is closing.
      opening.current = false;
      tellError(error);
    }
  };

  // Otherwise the buttons below would move when the user's actions are loaded.
  if (!stored) return null;
  return (
    <Modal transparent animationType="fade" onRequestClose={onClose} aria-label={t('Quick Prompts')}>
      <ScrollView style={styles.cover} contentContainerStyle={styles.content}>
        <AppIcon source={QUICK_ACTIONS_APP.icon} size={72} />
        <LocalisedText as="title" role="heading" style={styles.title}>
          Quick Prompts
        </LocalisedText>
        <Text as="note" style={styles.text}>
          {truncate(text, 100)}
        </Text>
        {stored.length ? (
          <>
            <View style={styles.actions}>
              {stored.map((action) => (
                <ActionButton
                  key={action.id}
                  label={action.title}
                  picture={<Portrait source={characterOf(action, known)?.imageName} name="" size={28} />}
                  onPress={() => startQAChat(action)}
                />
              ))}
            </View>
            <LocalisedText as="heading" role="heading" style={styles.heading}>
              Templates
            </LocalisedText>
          </>
        ) : null}
        <View style={styles.actions}>
          {TEMPLATES.map(([label, icon, action]) => (
            <ActionButton
              key={label}
              label={t(label)}
              picture={<Icon name={icon} size={28} color={colour.primary} />}
              onPress={() => startQAChat({ ...action, prompt: t(action.prompt) })}
            />
          ))}
        </View>
        <Press onPress={onClose} style={styles.cancel}>
          <LocalisedText as="label" style={styles.danger}>
            Cancel
          </LocalisedText>
        </Press>
      </ScrollView>
    </Modal>
  );
}

/**
 * Reads the stored actions on mount and again for another text. During a later reading the earlier
 * list is still returned, so the open dialog does not disappear.
 */
function useStoredActions(text: string): QuickAction[] | undefined {
  const [actions, setActions] = useState<QuickAction[]>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the actions are read again for each text.
  useEffect(() => {
    Database.getInstance()
      .then((database) => database.getAllQuickActions())
      .then(setActions, (error) => {
        console.error(error);
        // An empty list in place of undefined lets the dialog open with the templates alone. A
        // list from an earlier reading is kept.
        setActions((known) => known ?? []);
      });
  }, [text]);
  return actions;
}

/**
 * Draws the label as it comes: template labels are translated by the caller, titles of stored
 * actions are passed on unchanged.
 */
const ActionButton = ({
  label,
  picture,
  onPress,
}: {
  label: string;
  picture: React.ReactNode;
  onPress: () => void;
}) => (
  <Press onPress={onPress} style={styles.action}>
    {picture}
    <Text as="strong" style={styles.label}>
      {label}
    </Text>
  </Press>
);

/**
 * A basis of 45% puts two actions in a row, since a third would need 135%. With flexGrow, a single
 * action in the last row takes the full width.
 */
const styles = StyleSheet.create({
  cover: { flex: 1, backgroundColor: shade(0.9), backdropFilter: 'blur(12px)' },
  content: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', padding: space.xl },
  title: { marginTop: space.l },
  text: { marginTop: space.s, marginBottom: space.xl, textAlign: 'center', overflowWrap: 'anywhere' },
  heading: { alignSelf: 'flex-start', marginTop: space.xl, marginBottom: space.m },
  actions: { alignSelf: 'stretch', flexDirection: 'row', flexWrap: 'wrap', gap: space.m },
  action: {
    flexGrow: 1,
    flexBasis: '45%',
    minHeight: 92,
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.s,
    padding: space.m,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.raised,
  },
  label: { textAlign: 'center' },
  cancel: { minHeight: 48, justifyContent: 'center', paddingHorizontal: space.xxl, marginTop: space.l },
  danger: { color: colour.danger },
});
