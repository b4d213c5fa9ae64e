/*
 * Shows the sampler presets as pressable names and lets the user apply, add or delete them. The
 * list comes from the settings store, while the delete mode is local state and is gone when the
 * section unmounts. That mode decides what a press does, and each change goes through the settings
 * object, whose store then draws the section again. Below the names stand the explanations of
 * those selected presets that have one.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Icon } from '../../../design/Icon.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, onFill, onPicture, radius, space, textScale } from '../../../design/theme.ts';
import { Hint } from '../../components/layout/Hint.tsx';
import { t } from '../../i18n/translation.ts';
import type { AdvancedSettings } from '../../services/advanced/AdvancedSettings.ts';
import { isOwnPreset } from '../../services/advanced/samplerPresets.ts';
import { PRESET_TEXTS } from './helpTexts.ts';

/** Named sets of sampler values. A press fills the fields below. */
export function PresetsSection({ settings }: { settings: AdvancedSettings }) {
  // The selector returns the whole values object although only the presets are read from it. That
  // way the section also renders when another value is replaced, such as a temperature typed into
  // a field, and the selection below is worked out afresh. Selecting the presets alone would leave
  // the old mark standing.
  const { presets } = useStore(settings.state, ({ values }) => values);
  /** A press on a preset deletes it. */
  const [isDeleting, setIsDeleting] = useState(false);
  // This is a plain call and not a subscription, so it is only as fresh as the last render. The
  // result is a list: several presets can be marked at once, or none.
  const chosen = settings.getSelectedSamplerPresetIds();
  return (
    <View style={styles.section}>
      <View style={styles.head}>
        <Text as="heading" role="heading" aria-level={2} style={[onPicture, styles.title]}>
          {t('Presets')}
        </Text>
        <IconButton
          icon={isDeleting ? 'ph:check-circle' : 'ph:minus-circle'}
          label={t(isDeleting ? 'Done' : 'Delete presets')}
          color={isDeleting ? colour.good : colour.error}
          onPress={() => setIsDeleting(!isDeleting)}
        />
        <IconButton
          icon="ph:plus-circle"
          label={t('Create a new preset')}
          onPress={() => settings.saveCurrentAsSamplerPreset()}
        />
      </View>
      <View style={styles.presets}>
        {presets.map((preset) => {
          const isChosen = chosen.includes(preset.id);
          // Delete mode comes first, so then even a selected preset wears the deletion colours.
          // Outside it, an unselected preset gets false, which React Native ignores as a style and
          // which also keeps onFill off the name. The look stands after the base style in the
          // array, so its border colour wins.
          const look = isDeleting ? styles.goes : isChosen && styles.chosen;
          return (
            <Press
              key={preset.id}
              aria-pressed={isChosen}
              onPress={() => (isDeleting ? settings.deleteSamplerPreset(preset.id) : settings.selectPreset(preset))}
              style={[styles.preset, look]}
            >
              {isDeleting ? <Icon name="ph:trash" size={16} /> : null}
              <Text as="strong" numberOfLines={2} style={[styles.name, look && onFill]}>
                {isOwnPreset(preset) ? preset.name : t(preset.name)}
              </Text>
            </Press>
          );
        })}
      </View>
      <View style={styles.texts}>
        {chosen.map((id) => (PRESET_TEXTS[id] ? <Hint key={id}>{t(PRESET_TEXTS[id])}</Hint> : null))}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  section: { gap: space.m },
  head: { flexDirection: 'row', alignItems: 'center', marginRight: -10 },
  title: { flex: 1 },
  name: { flexShrink: 1 },
  presets: { flexDirection: 'row', flexWrap: 'wrap', gap: space.s },
  preset: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.xs,
    maxWidth: '100%',
    minHeight: 44,
    paddingHorizontal: space.l,
    paddingVertical: space.s,
    borderRadius: radius.m,
    borderWidth: 1,
    borderColor: colour.choiceLine,
  },
  // Room for two lines, so that the fields below don't move when the text disappears.
  texts: { minHeight: 40 * textScale },
  chosen: { borderColor: colour.primary, backgroundColor: colour.primary },
  goes: { borderColor: colour.deletion, backgroundColor: colour.deletion },
});
