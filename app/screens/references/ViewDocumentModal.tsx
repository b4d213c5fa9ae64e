/*
 * Presents one document in a bottom sheet: how well it is understood, a button that processes it
 * further, and its levels of chunks. One ViewedDocument is opened per mounted sheet, and its store
 * feeds both the sheet and the Understanding block. The button calls process() on that same
 * object, and whatever this changes in quality, status or levels reaches the screen through the
 * store.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space } from '../../../design/theme.ts';
import { Section } from '../../components/layout/Section.tsx';
import { BottomSheet } from '../../components/overlays/BottomSheet.tsx';
import { useAnnouncedSteps } from '../../components/text/useAnnouncedSteps.ts';
import { useAnnouncement } from '../../components/text/useAnnouncement.ts';
import { t } from '../../i18n/translation.ts';
import type { ReferenceListItem } from '../../services/references/library/ReferenceListItem.ts';
import { ViewedDocument } from '../../services/references/library/ViewedDocument.ts';
import { DocumentLevel } from './DocumentLevel.tsx';
import { QUALITIES } from './qualities.ts';

/** All but a strip of the screen below. */
const HEIGHT = [0.93] as const;

interface Props {
  doc: ReferenceListItem;
  onClose: () => void;
}

/** Shows the chunks and summaries of a document, and processes it. */
export function ViewDocumentModal({ doc, onClose }: Props) {
  // The initialiser runs on the first render alone, so a new doc prop would change the title but
  // not the opened document. To show another document, the sheet has to be mounted anew.
  const [viewed] = useState(() => ViewedDocument.open(doc));
  const { levels } = useStore(viewed.state);
  // The void matters: React takes the return value of an effect as its cleanup function, and a
  // promise is not one.
  useEffect(() => void viewed.init(), [viewed]);
  const actions = (close: () => void) =>
    ['Cancel', 'Save'].map((label) => (
      <Button key={label} kind="quiet" soft share onPress={close}>
        {t(label)}
      </Button>
    ));
  // Levels are numbered before the list is reversed: three entries get the levels 1, 2, 3 and
  // appear as 3, 2, 1, so the highest summaries come first and the chunks they were built from
  // last.
  return (
    <BottomSheet title={doc.originalFilename} visible snapPoints={HEIGHT} onClose={onClose} actions={actions}>
      <View style={styles.content}>
        <Understanding viewed={viewed} />
        {levels.length ? (
          <Section title={t('Document Structure')} gap={space.xs}>
            <Text as="note">{t('Chunks are combined bottom-up to create higher-level summaries')}</Text>
          </Section>
        ) : null}
        {levels.map((chunks, i) => <DocumentLevel key={i} viewed={viewed} level={i + 1} chunks={chunks} />).reverse()}
      </View>
    </BottomSheet>
  );
}

function Understanding({ viewed }: { viewed: ViewedDocument }) {
  // The status doubles as the busy flag. While it is null, the button can be used and no status
  // line is shown; any other value makes the button busy and is printed below it.
  const { quality, status } = useStore(viewed.state);
  const { badge, shade, text } = QUALITIES[quality];
  useAnnouncedSteps(status);
  useAnnouncement(status === null, t(text));
  return (
    <View style={styles.understanding}>
      <View style={styles.line}>
        <Text as="heading" role="heading" aria-level={2} style={styles.title}>
          {t('LLM Understanding')}
        </Text>
        <View style={[styles.badge, { backgroundColor: shade }]}>
          <Text as="small" style={styles.quality}>
            {t(badge)}
          </Text>
        </View>
      </View>
      <Text as="note">{t(text)}</Text>
      {quality === 'good' ? null : (
        <Button icon="ph:sparkle" busy={status !== null} onPress={() => void viewed.process()}>
          {t('Process Document')}
        </Button>
      )}
      {status === null ? null : <Text as="small">{status}</Text>}
    </View>
  );
}

const styles = StyleSheet.create({
  content: { gap: 28, paddingTop: space.s },
  understanding: { gap: space.m },
  line: { flexDirection: 'row', alignItems: 'center', gap: space.m },
  title: { flex: 1 },
  badge: { paddingVertical: 3, paddingHorizontal: 10, borderRadius: radius.full },
  quality: { fontWeight: '800', color: colour.background },
});
