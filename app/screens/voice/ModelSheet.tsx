/*
 * Lists the recognition models in a bottom sheet and marks the selected one and those already
 * downloaded. Both marks come from the store of recogniserModels, so the rows follow its changes
 * without any state here. A press closes the sheet and leaves the rest to recogniserModels.choose.
 */
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Icon } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, space } from '../../../design/theme.ts';
import { BottomSheet } from '../../components/overlays/BottomSheet.tsx';
import { t } from '../../i18n/translation.ts';
import { STT_MODELS, type STTModel } from '../../models/STTModels.ts';
import { formatBytes } from '../../services/utils/numbers.ts';
import { recogniserModels } from '../../services/voice/voices/RecogniserModels.ts';

interface Props {
  /**
   * Belongs to the caller, which has to set it to false in onClose, as the sheet does not hide
   * itself.
   */
  visible: boolean;
  onClose: () => void;
}

/** Selects the model for the second recognition. Missing models are downloaded. */
export function ModelSheet({ visible, onClose }: Props) {
  // The selected model is compared by identity, so the store has to hold the very object from
  // STT_MODELS; an equal copy would not be marked. Downloads are matched by id instead.
  const { selected, downloadedIds } = useStore(recogniserModels.state);
  const choose = (model: STTModel) => {
    // Closes before choosing, and the choice is not awaited, so the sheet does not stay open
    // during a download.
    onClose();
    void recogniserModels.choose(model);
  };
  return (
    <BottomSheet title={t('Select STT Model')} visible={visible} snapPoints={[0.75]} onClose={onClose}>
      {STT_MODELS.map((model) => {
        // Changes only the icon and its label. A model that is not there can be pressed like the
        // others.
        const isThere = downloadedIds.includes(model.id);
        return (
          <Press key={model.id} aria-current={model === selected} onPress={() => choose(model)} style={styles.model}>
            <View role="img" aria-label={t(isThere ? 'Installed' : 'Download')}>
              <Icon
                name={isThere ? 'ph:cloud-check' : 'ph:cloud-arrow-down'}
                size={28}
                color={isThere ? colour.good : colour.text}
              />
            </View>
            <View style={styles.words}>
              <Text as="label" style={model === selected && styles.selected}>
                {model.name}
              </Text>
              <Text as="note">{`${t(model.description)}\n${t('Size:')} ${formatBytes(model.size)}`}</Text>
            </View>
          </Press>
        );
      })}
    </BottomSheet>
  );
}

/**
 * The words take the width left by the icon, so long descriptions wrap beside it.
 */
const styles = StyleSheet.create({
  model: { flexDirection: 'row', gap: space.l, paddingVertical: space.m },
  words: { flex: 1, gap: 2 },
  selected: { color: colour.primary },
});
