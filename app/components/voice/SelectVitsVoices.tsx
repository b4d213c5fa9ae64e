import { useCallback, useEffect, useMemo, useState } from 'react';
import { ActivityIndicator, FlatList, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Text } from '../../../design/Text.tsx';
import { colour, fadeEdges, radius, space } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import type { TTSType, TTSVoice } from '../../models/TTSVoices.ts';
import { searchVoices, VoicePicker, type VoiceSection } from '../../services/voice/voices/VoicePicker.ts';
import { SearchField } from '../controls/SearchField.tsx';
import { TextField } from '../controls/TextField.tsx';
import { Hint } from '../layout/Hint.tsx';
import { CollapsibleSectionHeader, VoiceItem } from './VoiceRows.tsx';

interface Props {
  /** Shows only voices of this type. */
  filter?: TTSType;
  /** Without it, the user can only listen to the voices. */
  onSelectVoice?: (voice: TTSVoice) => void;
}

type Row = { section: VoiceSection; voice?: TTSVoice };

/** A list of voices with previews. It fills its parent. */
export function SelectVitsVoices({ filter, onSelectVoice }: Props) {
  const [picker] = useState(() => new VoicePicker(filter));
  const { isLoading, sections, searchText, collapsedTitles, playing } = useStore(picker.state);
  useEffect(() => void picker.load(), [picker]);

  const rows = useMemo(
    () =>
      searchVoices(sections, searchText).flatMap((section): Row[] => [
        { section },
        ...(collapsedTitles.includes(section.title) ? [] : section.voices.map((voice) => ({ section, voice }))),
      ]),
    [sections, searchText, collapsedTitles],
  );
  const draw = useCallback(
    ({ item: { section, voice } }: { item: Row }) =>
      voice ? (
        <VoiceItem
          voice={voice}
          isGenerating={playing !== undefined && isSame(voice, playing)}
          isMissing={section.missing.includes(voice)}
          onSelect={onSelectVoice}
          onGenerate={(chosen) => void picker.preview(chosen)}
        />
      ) : (
        <CollapsibleSectionHeader
          section={section}
          isCollapsed={collapsedTitles.includes(section.title)}
          onPress={() => picker.toggleSection(section.title)}
          onRetry={() => void picker.load()}
        />
      ),
    [picker, playing, collapsedTitles, onSelectVoice],
  );

  const spinner = <ActivityIndicator size={48} color={colour.primary} style={styles.spinner} />;
  if (isLoading && !sections.length) return spinner;
  return (
    <View style={styles.picker}>
      <View style={styles.search}>
        <SearchField
          value={searchText}
          onChangeText={(text) => picker.state.setState({ searchText: text })}
          placeholder={t('Search Voices by name or tag...')}
        />
      </View>
      <FlatList
        data={rows}
        renderItem={draw}
        keyExtractor={({ section, voice }) =>
          voice ? `${section.type} ${section.voices.indexOf(voice)}` : section.type
        }
        initialNumToRender={20}
        keyboardShouldPersistTaps="handled"
        ListHeaderComponent={<SampleText picker={picker} isChoice={onSelectVoice !== undefined} />}
        ListFooterComponent={isLoading ? spinner : null}
        style={styles.list}
        contentContainerStyle={styles.content}
      />
    </View>
  );
}

/** Compares the fields, because the objects differ after the list was loaded again. */
const isSame = (one: TTSVoice, other: TTSVoice) =>
  one.type === other.type && one.modelName === other.modelName && one.name === other.name;

/** The text for previews. */
function SampleText({ picker, isChoice }: { picker: VoicePicker; isChoice: boolean }) {
  const sampleText = useStore(picker.state, (state) => state.sampleText);
  return (
    <View style={styles.sample}>
      <Text as="strong">{t('Sample Text')}</Text>
      <TextField
        multiline
        value={sampleText}
        onChangeText={(text) => picker.state.setState({ sampleText: text })}
        placeholder={t('Write something to test the voice generation')}
        aria-label={t('Sample Text')}
        style={styles.field}
      />
      {isChoice ? <Hint>{t('Tap a voice to select it, or tap the play icon to hear a preview.')}</Hint> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  picker: { flex: 1 },
  spinner: { flexGrow: 1, minHeight: 96 },
  search: { paddingHorizontal: space.l, paddingBottom: space.m },
  list: { flex: 1, ...fadeEdges(12, 16) },
  content: { paddingTop: space.m, paddingHorizontal: space.l, paddingBottom: space.xl },
  sample: { gap: space.s, marginBottom: space.s },
  field: {
    minHeight: 70,
    paddingVertical: space.m,
    paddingHorizontal: space.m,
    borderRadius: radius.m,
    borderWidth: 1,
    borderColor: 'transparent',
    backgroundColor: colour.field,
  },
});
