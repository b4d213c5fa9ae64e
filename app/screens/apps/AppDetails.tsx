/*
 * Shows a mini-app over the full screen, with its picture, texts, licences and the controls to add
 * or open it. What is offered depends on state alone: undefined means not added yet, blockedReason
 * replaces the action with a message, and otherwise downloadedPercent and installing tell progress
 * from ready. ActionButton and the control in the top left corner each read that state for
 * themselves, so a change to its meaning has to be made in both. Adding, opening and closing are
 * left to the caller.
 */
import { Modal, ScrollView, StyleSheet, View } from 'react-native';
import { Icon } from '../../../design/Icon.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, onFill, onPicture, radius, space } from '../../../design/theme.ts';
import { AppIcon } from '../../components/pictures/AppIcon.tsx';
import { AppImage } from '../../components/pictures/AppImage.tsx';
import { Gradient } from '../../components/pictures/Gradient.tsx';
import { Licences } from '../../components/text/Licences.tsx';
import { LocalisedText } from '../../components/text/LocalisedText.tsx';
import { t, tA } from '../../i18n/translation.ts';
import type { MiniAppDefinition } from '../../models/apps/MiniAppDefinition.ts';
import type { MiniAppInstallState } from '../../services/apps/AppBrowser.ts';
import { licencesOfArchive } from '../../services/downloads/downloadSources.ts';
import { formatBytes } from '../../services/utils/numbers.ts';
import { addIcon, InstallIndicator } from './InstallControl.tsx';

interface Props {
  app: MiniAppDefinition;
  /**
   * Undefined until the app has been added; both add controls are offered then.
   */
  state: MiniAppInstallState | undefined;
  onAdd: () => void;
  onOpen: () => void;
  /**
   * Called by the close button and also by the system's back action on Android, through
   * onRequestClose. The modal has no visible flag, so the caller closes it by no longer rendering
   * it.
   */
  onClose: () => void;
}

/** Details of a mini-app. */
export function AppDetails({ app, state, onAdd, onOpen, onClose }: Props) {
  // A size of 0 means there is nothing extra to fetch: the size line is left out and the buttons
  // say "Add to Veyra" instead of "Download".
  const { additional_download_bytes: bytes } = app;
  // The corner controls come after the ScrollView, not inside it, so they stay in place while the
  // text scrolls. The left one is absent for a blocked app, a tick from 100 % on, and an add
  // button otherwise. It does not look at installing, so the tick can show while ActionButton
  // still says "Installing...". The gradient appends 00 to the background colour for full
  // transparency, which needs that colour in the form #rrggbb.
  return (
    <Modal transparent animationType="fade" onRequestClose={onClose} aria-label={t(app.name)}>
      <View style={styles.sheet}>
        <ScrollView contentContainerStyle={styles.content}>
          <View style={styles.header}>
            <AppImage source={app.thumbnail} style={StyleSheet.absoluteFill} />
            <Gradient colors={[`${colour.background}00`, colour.background]} style={styles.shade} />
          </View>
          <View style={styles.icon}>
            <AppIcon source={app.icon} size={96} />
          </View>
          <View style={styles.titles}>
            <LocalisedText as="title" role="heading" style={styles.middle}>
              {app.name}
            </LocalisedText>
            <LocalisedText as="note" style={styles.middle}>
              {app.tagline}
            </LocalisedText>
            {bytes > 0 ? (
              <Text as="small" style={styles.middle}>{`${t('Additional download:')} ${formatBytes(bytes)}`}</Text>
            ) : null}
          </View>
          <ActionButton app={app} state={state} onAdd={onAdd} onOpen={onOpen} />
          <Licences of={licencesOfArchive(app.additional_download_filename)} style={styles.licences} />
          <View style={styles.description}>
            <LocalisedText as="heading" role="heading" aria-level={2}>
              Description
            </LocalisedText>
            <Description text={t(tA(app.screen, 'description'))} />
          </View>
        </ScrollView>
        {state?.blockedReason ? null : state && state.downloadedPercent >= 100 ? (
          <View style={[styles.corner, styles.left]}>
            <Icon name="ph:check-circle-fill" color={colour.good} />
          </View>
        ) : (
          <IconButton
            icon={addIcon(app)}
            label={t(bytes ? 'Download' : 'Add to Veyra')}
            hasBackground
            onPress={onAdd}
            style={[styles.corner, styles.left]}
          />
        )}
        <IconButton
          icon="ph:x"
          label={t('Close')}
          hasBackground
          onPress={onClose}
          style={[styles.corner, styles.right]}
        />
      </View>
    </Modal>
  );
}

/** Indents the lines of a list after their dash. */
const Description = ({ text }: { text: string }) =>
  text.split('\n').map((line, index) => {
    // The line "  - Works offline" gives the item "Works offline". A line without a dash, or with
    // nothing after it, does not match; exec then returns null, and the empty array keeps the
    // destructuring from throwing.
    const [, item] = /^\s*- (.+)$/.exec(line) ?? [];
    // Other lines are shown unchanged as paragraphs, and empty ones are dropped, so the spacing
    // comes from the gap of the container.
    if (!item)
      return line ? (
        <Text key={index} style={styles.words}>
          {line}
        </Text>
      ) : null;
    // The bullet is a separate element, hidden from screen readers. As the text beside it takes
    // the remaining width, its wrapped lines start under the first word and not under the bullet.
    return (
      <View key={index} style={styles.item}>
        <Text aria-hidden style={styles.words}>
          •
        </Text>
        <Text style={[styles.words, styles.itemText]}>{item}</Text>
      </View>
    );
  });

/**
 * The order of the checks matters. A missing state has to be handled first because the later
 * checks read its fields, and blockedReason comes before the percentage so that a blocked app is
 * never offered for opening, even at 100 %.
 */
function ActionButton({ app, state, onAdd, onOpen }: Omit<Props, 'onClose'>) {
  if (!state) {
    return (
      <Press onPress={onAdd} style={styles.action}>
        <Icon name={addIcon(app)} />
        <LocalisedText as="label" style={onFill}>
          {app.additional_download_bytes > 0 ? 'Download' : 'Add to Veyra'}
        </LocalisedText>
      </Press>
    );
  }
  // Plain text without a press handler, so a blocked app can be neither added nor opened from
  // here.
  if (state.blockedReason) {
    return (
      <LocalisedText as="note" style={[styles.middle, styles.missing]}>
        {state.blockedReason}
      </LocalisedText>
    );
  }
  // Both conditions are needed, since a finished download may still be installing. 100 % with
  // installing false gives "Go to App", 100 % with installing true gives "Installing...", and 40 %
  // with installing false gives "Downloading...".
  if (state.downloadedPercent >= 100 && !state.installing) {
    return (
      <Press onPress={onOpen} style={[styles.action, styles.ready]}>
        <Icon name="ph:check-circle-fill" color={colour.background} />
        <LocalisedText as="label" style={styles.dark}>
          Go to App
        </LocalisedText>
      </Press>
    );
  }
  // A View and not a Press, so nothing can be started twice while work is running. The polite live
  // region lets a screen reader announce the change of label without interrupting other speech.
  return (
    <View style={styles.action} aria-live="polite">
      <InstallIndicator state={state} size={26} onButton />
      <LocalisedText as="label" style={onFill}>
        {state.installing ? 'Installing...' : 'Downloading...'}
      </LocalisedText>
    </View>
  );
}

/**
 * The icon is 96 high and is moved up by 72, so it overlaps the picture and only 96 - 72 = 24
 * reaches below. The shade covers the lower 160 of the picture's 280 and fades it into the page.
 * `left` sets a size of 44 because it also places the tick, which is a bare View with no size of
 * its own.
 */
const styles = StyleSheet.create({
  sheet: { flex: 1, backgroundColor: colour.background },
  content: { paddingBottom: space.xxl },
  header: { height: 280 },
  shade: { position: 'absolute', left: 0, right: 0, bottom: 0, height: 160 },
  icon: { alignSelf: 'center', marginTop: -72 },
  titles: { gap: space.xs, marginTop: space.l, marginHorizontal: space.xl },
  middle: { textAlign: 'center' },
  action: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.s,
    minHeight: 48,
    margin: space.xl,
    paddingVertical: 11,
    paddingHorizontal: space.l,
    borderRadius: radius.m,
    backgroundColor: colour.primary,
  },
  licences: { textAlign: 'center', marginTop: -space.s, marginBottom: space.xl, marginHorizontal: space.xl },
  missing: { marginVertical: 34 },
  ready: { backgroundColor: colour.good },
  dark: { color: colour.background },
  description: { gap: space.s, marginHorizontal: space.xl },
  words: { ...onPicture, color: colour.secondaryText },
  item: { flexDirection: 'row', gap: space.s, paddingLeft: space.s },
  itemText: { flex: 1 },
  corner: { position: 'absolute', top: space.m },
  left: { left: space.m, width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  right: { right: space.m },
});
