/*
 * Loads the cloud models when it mounts and shows them in a bottom sheet, with a search field and
 * the recommended model above the found ones. A `CloudModelList` owned by the component holds the
 * search text, the expanded descriptions, the busy flag and the error; input goes to its methods
 * and comes back through its store as a new render. Selecting a row just reports the model, so
 * closing the sheet stays with the caller.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Text } from '../../../design/Text.tsx';
import { space } from '../../../design/theme.ts';
import { SearchField } from '../../components/controls/SearchField.tsx';
import { BottomSheet } from '../../components/overlays/BottomSheet.tsx';
import { Spinner } from '../../components/pictures/Spinner.tsx';
import { t } from '../../i18n/translation.ts';
import { VEYRA_CLOUD_APP } from '../../models/apps/VEYRA_APPS.ts';
import type { CloudModel } from '../../models/cloudModels.ts';
import { CloudModelList, foundModels, recommendedModel } from '../../services/cloud/CloudModelList.ts';
import { CloudModelRow, countMessages } from './CloudModelRow.tsx';

/**
 * Lives outside the component, so each render passes the same array.
 */
const STOPS = [0.75, 0.95] as const;

interface Props {
  /**
   * Compared with the ids of the rows. Null matches none of them, so no card is marked.
   */
  selectedModelId: string | null;
  /** The caller closes the sheet. */
  onSelectModel: (model: CloudModel) => void;
  onClose: () => void;
}

/** Lists the models of Veyra Cloud, to select one. Visible while it is mounted. */
export function VeyraCloudBottomSheet({ selectedModelId, onSelectModel, onClose }: Props) {
  // The initialiser gives one list per mount. Since the sheet is visible while mounted, opening it
  // again starts with a new list, and the earlier search is gone.
  const [list] = useState(() => new CloudModelList());
  const state = useStore(list.state);
  useEffect(() => {
    // The result is not read here: models, busy flag and error arrive through `list.state`.
    list.load();
  }, [list]);
  // Built from the total of messages and drawn apart from `foundModels`, so a search does not
  // remove its row.
  const recommended = recommendedModel(state.messageCount);

  // An error takes the place of the spinner, and the rows wait until the list is no longer busy. A
  // model with 50 of 200 messages gets a share of 0.25. With no messages at all the division would
  // be 0 / 0, but such a model also gets an empty count, which keeps the bar from being drawn. An
  // expanded model loses its `onExpand`, and that is what lets its row show the full description.
  return (
    <BottomSheet title={t('Select Cloud Model')} snapPoints={STOPS} visible onClose={onClose}>
      {state.isBusy && !state.error ? <Spinner /> : null}
      {state.error ? <Text style={styles.error}>{t(state.error)}</Text> : null}
      {state.isBusy ? null : (
        <View style={styles.list}>
          <SearchField
            value={state.search}
            onChangeText={(text) => list.find(text)}
            placeholder={t('Search Cloud Models')}
          />
          <CloudModelRow
            model={{ ...recommended, imageUrl: VEYRA_CLOUD_APP.icon }}
            title="Veyra Cloud"
            share={1}
            count={countMessages(state.messageCount)}
            chosen={selectedModelId === recommended.id}
            onPress={() => onSelectModel(recommended)}
          />
          {foundModels(state).map((model) => (
            <CloudModelRow
              key={model.id}
              model={model}
              share={model.messageCount / state.messageCount}
              count={model.messageCount > 0 ? countMessages(model.messageCount) : ''}
              chosen={selectedModelId === model.id}
              onPress={() => onSelectModel(model)}
              onExpand={model.expanded ? undefined : () => list.expand(model.id)}
            />
          ))}
        </View>
      )}
    </BottomSheet>
  );
}

const styles = StyleSheet.create({
  list: { gap: space.s },
  error: { padding: space.xl, textAlign: 'center' },
});
