import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Button } from '../../../design/Button.tsx';
import { Icon } from '../../../design/Icon.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, space, tileColours } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import { findApp } from '../../models/apps/VEYRA_APPS.ts';
import { TTSType, type TTSVoice } from '../../models/TTSVoices.ts';
import type { VoiceSection } from '../../services/voice/voices/VoicePicker.ts';
import { Hint } from '../layout/Hint.tsx';
import { Tag } from '../layout/Tag.tsx';
import { AppIcon } from '../pictures/AppIcon.tsx';

interface HeaderProps {
  section: VoiceSection;
  isCollapsed: boolean;
  onPress: () => void;
  onRetry: () => void;
}

/** The header of a section, with an error message. */
export function CollapsibleSectionHeader({ section, isCollapsed, onPress, onRetry }: HeaderProps) {
  const { title, subTitle, error } = section;
  return (
    <View>
      <Press onPress={onPress} aria-expanded={!isCollapsed} style={styles.section}>
        <SectionPicture section={section} />
        <View style={styles.grow}>
          <Text as="label" role="heading" aria-level={2}>
            {t(title)}
          </Text>
          {subTitle ? <Text as="small">{t(subTitle)}</Text> : null}
        </View>
        <Icon name={isCollapsed ? 'ph:caret-down' : 'ph:caret-up'} size={18} color={colour.muted} />
      </Press>
      {error && !isCollapsed ? (
        <View style={styles.error}>
          <Hint tone="error">{error}</Hint>
          <Button kind="quiet" icon="ph:arrow-clockwise" onPress={onRetry}>
            {t('Try Again')}
          </Button>
        </View>
      ) : null}
    </View>
  );
}

function SectionPicture({ section: { type, enabledApp } }: Pick<HeaderProps, 'section'>) {
  if (enabledApp) return <AppIcon source={findApp(enabledApp)?.icon} size={36} />;
  return type === TTSType.NATIVE ? (
    <AppIcon icon="ph:speaker-high-fill" colour={tileColours.grey} size={36} />
  ) : (
    <AppIcon icon="ph:cloud-fill" size={36} />
  );
}

interface VoiceProps {
  voice: TTSVoice;
  /** Its preview is playing or being generated. */
  isGenerating: boolean;
  /** Its model isn't available. */
  isMissing: boolean;
  onSelect?: (voice: TTSVoice) => void;
  onGenerate: (voice: TTSVoice) => void;
}

/** A voice. A press on the row selects it, and the round button plays a preview. */
export function VoiceItem({ voice, isGenerating, isMissing, onSelect, onGenerate }: VoiceProps) {
  const { name } = voice;
  const Box = onSelect && !isMissing ? Press : View;
  return (
    <View style={styles.voice}>
      <Box style={styles.words} {...(onSelect && !isMissing && { onPress: () => onSelect(voice) })}>
        <Text style={[styles.name, isMissing && styles.missing]}>{name}</Text>
        {isMissing ? (
          <Text as="note">{t("Its data isn't available yet.")}</Text>
        ) : (
          <View style={styles.tags}>
            {voice.tags.map((tag, index) => (
              <Tag key={index}>{t(tag)}</Tag>
            ))}
          </View>
        )}
        {voice.isOnline ? (
          <Text as="note">{t("Online: what is read aloud is sent to the voice's provider.")}</Text>
        ) : null}
      </Box>
      {isMissing ? null : isGenerating ? (
        <View style={[styles.play, styles.playing]}>
          <ActivityIndicator size={22} color={colour.primary} aria-label={`${t('Speaking')}: ${name}`} />
        </View>
      ) : (
        <IconButton
          icon="ph:play-fill"
          label={`${t('Play')}: ${name}`}
          size={16}
          color={colour.primary}
          touchMargin={4}
          onPress={() => onGenerate(voice)}
          style={styles.play}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  grow: { flex: 1 },
  section: { flexDirection: 'row', alignItems: 'center', gap: space.m, minHeight: 60, marginTop: space.xs },
  error: { gap: space.m, marginBottom: space.m },
  voice: { flexDirection: 'row', alignItems: 'center', gap: space.m },
  words: { flex: 1, gap: 4, minHeight: 48, paddingVertical: 7 },
  name: { fontWeight: '600' },
  missing: { color: colour.muted },
  tags: { flexDirection: 'row', flexWrap: 'wrap', gap: 4 },
  play: {
    width: 36,
    height: 36,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 18,
    backgroundColor: colour.raised,
  },
  playing: { backgroundColor: colour.tint },
});
