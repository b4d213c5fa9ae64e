/*
 * Collects a web address and the choice to strip HTML, then has LinkImport add the page. The
 * dialog keeps nothing itself: visibility, address and switch live in the LinkImport store, so
 * another component opens it by setting isOpen there.
 */
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { Dialog } from '../../../design/Dialog.tsx';
import { Text } from '../../../design/Text.tsx';
import { space } from '../../../design/theme.ts';
import { Field } from '../../components/controls/Field.tsx';
import { SwitchRow } from '../../components/controls/SwitchRow.tsx';
import { t } from '../../i18n/translation.ts';
import type { LinkImport } from '../../services/references/library/LinkImport.ts';

const EXPLANATION =
  'Add a webpage as a Reference in Veyra. Veyra will read the webpage and process it into a Reference for reference in future conversations. You can optionally strip all HTML from the link for better results.';

/** Asks for the address of a web page to add. */
export function LinkDialog({ links }: { links: LinkImport }) {
  // Closing writes isOpen alone and zustand merges it, so the dialog itself leaves a half-typed
  // address and the switch in the store for the next opening.
  const { isOpen, link, stripHtml } = useStore(links.state);
  // Shared by the button and the keyboard's submit key. It does not close the dialog or clear the
  // address; those stay as they are unless addLink changes them.
  const read = () => void links.addLink();
  return (
    <Dialog
      title={t('Add Link')}
      icon="ph:link"
      visible={isOpen}
      onClose={() => links.state.setState({ isOpen: false })}
      actions={
        <Button share disabled={!link} onPress={read}>
          {t('Read Webpage')}
        </Button>
      }
    >
      <View style={styles.form}>
        <Field
          value={link}
          onChangeText={(typed) => links.state.setState({ link: typed })}
          placeholder="https://example.org/recipe"
          aria-label={t('Add Link')}
          inputMode="url"
          autoCapitalize="none"
          autoFocus
          onSubmitEditing={read}
        />
        <SwitchRow
          label={t('Strip HTML')}
          value={stripHtml}
          onValueChange={(isOn) => links.state.setState({ stripHtml: isOn })}
        />
        <Text as="note">{t(EXPLANATION)}</Text>
      </View>
    </Dialog>
  );
}

const styles = StyleSheet.create({ form: { gap: space.m } });
