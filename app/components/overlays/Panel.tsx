import type { ReactNode, RefObject } from 'react';
import { Modal, ScrollView, StyleSheet, View } from 'react-native';
import { IconButton } from '../../../design/IconButton.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, edge, elevation, fadeEdges, radius, shade, space } from '../../../design/theme.ts';
import { useIsNarrow } from '../layout/useIsNarrow.ts';

interface Props {
  title: string;
  /** Aligns the title at the left, like the headings of the sections. */
  isPart?: boolean;
  visible?: boolean;
  /** Called by the close button, Escape and the back button, not by a press outside. */
  onClose: () => void;
  /** Fixed element above the scrollable content, such as a search field. */
  top?: ReactNode;
  /** Buttons at the bottom, each with `share`. The safe one comes first. */
  actions?: ReactNode;
  /** The content is scrollable. Use `scrolls={false}` for a list that scrolls itself. */
  scrolls?: boolean;
  /** Ref to the scroll view, for example to scroll to the end. */
  scroller?: RefObject<ScrollView | null>;
  children: ReactNode;
}

/** A dialog that fills almost the whole screen, for long forms and lists. */
export function Panel({
  title,
  isPart,
  visible = true,
  onClose,
  top,
  actions,
  scrolls = true,
  scroller,
  children,
}: Props) {
  const isNarrow = useIsNarrow();
  return (
    <Modal transparent visible={visible} animationType="fade" onRequestClose={onClose} aria-label={title}>
      <View style={styles.backdrop}>
        <View style={[styles.panel, !scrolls && styles.list]}>
          <View style={[styles.head, (isPart || isNarrow) && styles.partHead]}>
            <Text as="dialog" role="heading" numberOfLines={2} style={!isPart && styles.title}>
              {title}
            </Text>
            <IconButton icon="ph:x" label="Close" size={18} touchMargin={4} onPress={onClose} style={styles.close} />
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
}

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
  partHead: { paddingLeft: edge.card },
  title: { textAlign: 'center' },
  close: { position: 'absolute', top: 12, right: 12, width: 36, height: 36, backgroundColor: colour.raised },
  top: { paddingHorizontal: edge.card, paddingBottom: space.m },
  scroller: { flexGrow: 0, flexShrink: 1, ...fadeEdges(12, 16) },
  list: { flex: 1 },
  content: { paddingTop: space.m, paddingBottom: space.xl, paddingHorizontal: edge.card },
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
