import type { ReactNode, RefObject } from 'react';
import { Modal, ScrollView, StyleSheet, View } from 'react-native';
import { IconButton } from '../controls/IconButton.tsx';
import { Text } from '../text/Text.tsx';
import { colour, elevation, fadeEdges, radius, shade, space } from '../theme/theme.ts';

interface Props {
  title: string;
  /** It is the heading of the first of several parts: it stands at the left, as theirs do. */
  isPart?: boolean;
  visible?: boolean;
  /** The close button, Escape and the back button; a press beside it does nothing. */
  onClose: () => void;
  /** Stays above the content while that scrolls: a search field. */
  top?: ReactNode;
  /** The buttons at the foot, each with `share`; the safe one first. */
  actions?: ReactNode;
  /** Its own scroller comes with it; pass `scrolls={false}` for a list that scrolls by itself. */
  scrolls?: boolean;
  /** What scrolls, for whoever leads the eye to its end. */
  scroller?: RefObject<ScrollView | null>;
  children: ReactNode;
}

/** A dialog that takes the whole screen but for a narrow edge: for long forms and long lists. */
export const Panel = ({
  title,
  isPart,
  visible = true,
  onClose,
  top,
  actions,
  scrolls = true,
  scroller,
  children,
}: Props) => (
  <Modal transparent visible={visible} animationType="fade" onRequestClose={onClose} aria-label={title}>
    <View style={styles.backdrop}>
      <View style={[styles.panel, !scrolls && styles.list]}>
        <View style={[styles.head, isPart && styles.partHead]}>
          <Text as="dialog" role="heading" numberOfLines={2} style={!isPart && styles.title}>
            {title}
          </Text>
          <IconButton icon="ph:x" label="Close" size={18} reach={4} onPress={onClose} style={styles.close} />
        </View>
        {top ? <View style={styles.top}>{top}</View> : null}
        {scrolls ? (
          <ScrollView ref={scroller} style={styles.scroller} contentContainerStyle={styles.content}>
            {children}
          </ScrollView>
        ) : (
          <View style={styles.list}>{children}</View>
        )}
        {actions ? <View style={styles.actions}>{actions}</View> : null}
      </View>
    </View>
  </Modal>
);

const styles = StyleSheet.create({
  backdrop: { flex: 1, paddingHorizontal: space.m, paddingVertical: space.xl, backgroundColor: shade(0.86) },
  panel: {
    flexShrink: 1,
    width: '100%',
    maxWidth: 560,
    marginVertical: 'auto',
    alignSelf: 'center',
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.dialog,
    overflow: 'hidden',
    ...elevation.float,
  },
  head: { minHeight: 60, justifyContent: 'center', paddingVertical: space.m, paddingHorizontal: 56 },
  partHead: { paddingLeft: space.l },
  title: { textAlign: 'center' },
  close: { position: 'absolute', top: 12, right: 12, width: 36, height: 36, backgroundColor: colour.raised },
  top: { paddingHorizontal: space.l, paddingBottom: space.m },
  scroller: { flexGrow: 0, flexShrink: 1, ...fadeEdges(12, 16) },
  list: { flex: 1 },
  content: { paddingTop: space.m, paddingBottom: space.xl, paddingHorizontal: space.l },
  actions: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: space.m,
    paddingVertical: space.m,
    paddingHorizontal: space.l,
    borderTopWidth: 1,
    borderTopColor: colour.field,
  },
});
