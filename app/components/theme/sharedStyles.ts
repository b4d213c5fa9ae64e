import { StyleSheet, type TextStyle, type ViewStyle } from 'react-native';
import { colour, elevation, radius, ThemeColors, textScale, type } from './theme.ts';

const line = 'rgba(211, 211, 211, 0.6)';
const divider = '#2c2c2e';
const cover: ViewStyle = { position: 'absolute', top: 0, left: 0, right: 0, bottom: 0 };
const text = (size: number, rest: TextStyle = {}): TextStyle => ({
  fontFamily: type.body.fontFamily,
  fontSize: size * textScale,
  lineHeight: Math.round(size * 1.4) * textScale,
  color: colour.text,
  ...rest,
});
const field: TextStyle = {
  ...type.body,
  width: '100%',
  padding: 12,
  borderRadius: radius.m,
  backgroundColor: divider,
};

/** The app-wide style sheet. Screens put their own overrides behind a named style. */
export const sharedStyles = StyleSheet.create({
  // Screen frame
  screenContainer: { flex: 1, justifyContent: 'flex-start', backgroundColor: '#1c1c1c' },
  screenBg: { flex: 1 },
  screenCover: { ...cover, backgroundColor: 'rgba(0,0,0,0.9)' },
  absoluteCover: cover,
  header: { width: '100%', minHeight: 54, justifyContent: 'center', paddingLeft: 55, paddingVertical: 8 },
  header_title: text(22, { fontWeight: '700' }),
  header_desc: text(14, { color: '#ECECEC' }),
  backButton: { position: 'absolute', top: 15, left: 20, zIndex: 10 },
  topRightIcon: { position: 'absolute', top: 17, right: 20 },
  pageTitle: text(20, { fontWeight: '700', marginBottom: 12 }),
  screenContent: { margin: 20 },
  appScreenContent: { flex: 1, marginHorizontal: 20, marginBottom: 30 },

  // Centred dialogs
  centeredView: { flex: 1, alignItems: 'center', justifyContent: 'center', backgroundColor: 'rgba(0, 0, 0, 0.7)' },
  modalView: {
    alignItems: 'center',
    minWidth: 200,
    maxWidth: '80%',
    padding: 35,
    borderRadius: 20,
    backgroundColor: 'white',
    ...elevation.float,
  },
  borderedModalView: {
    width: '100%',
    maxHeight: '95%',
    borderRadius: 10,
    borderWidth: 1,
    borderColor: 'grey',
    backgroundColor: 'black',
  },
  borderedModalViewSmall: {
    minWidth: 300,
    maxWidth: '85%',
    maxHeight: '75%',
    paddingTop: 60,
    borderRadius: 20,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: '#1a1a1a',
    ...elevation.float,
  },
  modalIcon: {
    position: 'absolute',
    top: -34,
    alignSelf: 'center',
    width: 68,
    height: 68,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.full,
    backgroundColor: ThemeColors.primary,
    boxShadow: `0 0 0 6px #1a1a1a, 0 0 48px ${ThemeColors.primary}66`,
  },
  modalViewCloseButton: {
    position: 'absolute',
    top: 10,
    right: 10,
    width: 36,
    height: 36,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 18,
    backgroundColor: colour.raised,
  },
  borderedModalScrollView: { paddingHorizontal: 20, paddingVertical: 16 },
  modalHeader: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingHorizontal: 20,
    paddingVertical: 16,
    borderBottomWidth: 1,
    borderBottomColor: divider,
  },
  modalCloseButton: { padding: 4 },
  modalTitle: text(20, { fontWeight: '600', maxWidth: '95%', flexShrink: 1 }),
  modalActions: {
    flexDirection: 'row',
    gap: 12,
    paddingHorizontal: 20,
    paddingVertical: 16,
    borderTopWidth: 1,
    borderTopColor: divider,
  },
  modalButton: { flex: 1, alignItems: 'center', justifyContent: 'center', paddingVertical: 14, borderRadius: 12 },
  modalButtonCancel: { backgroundColor: '#2c2c2e' },
  modalButtonDelete: { backgroundColor: '#ff6347' },
  modalButtonSave: { backgroundColor: '#47A6FF' },
  modalButtonText: text(14, { fontWeight: '600', textAlign: 'center' }),
  modalButtonTextSave: { color: 'white' },

  // Bottom sheets
  bottomSheetContentContainer: { zIndex: 10 },
  bottomSheetBackground: { backgroundColor: '#2e312f' },
  bottomSheetHeader: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', marginBottom: 10 },
  bottomSheetHeaderText: text(18, { fontWeight: '600', textAlign: 'center', width: '80%' }),
  bottomSheetBody: { paddingHorizontal: 20, paddingBottom: 50 },
  bottomSheetCloseButton: {
    width: 26,
    height: 26,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 13,
    backgroundColor: colour.raised,
  },

  // Buttons, choices and links
  blueButton: { alignItems: 'center', marginTop: 10, padding: 10, borderRadius: 5, backgroundColor: '#47A6FF' },
  buttonText: text(16, { textAlign: 'center' }),
  presetsContainer: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  presetButton: {
    flex: 1,
    minWidth: 60,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 8,
    paddingVertical: 12,
    borderRadius: radius.m,
    borderWidth: 1,
    borderColor: 'lightgrey',
  },
  presetButtonSelected: { backgroundColor: '#47A6FF' },
  presetButtonText: text(12, { textAlign: 'center' }),
  hyperlink: { fontWeight: 'bold', textDecorationLine: 'underline', color: 'lightblue' },
  link: text(12, { textDecorationLine: 'underline' }),

  // Settings rows
  switchContainer: { flexDirection: 'row', alignItems: 'center', gap: 12, minHeight: 44 },
  settingText: text(14),
  numberSettingContainer: { flexDirection: 'row', alignItems: 'center', gap: 12, minHeight: 48 },
  numberSettingText: text(14, { flex: 1 }),
  numberSettingTextInput: text(14, {
    width: 70 * Math.min(textScale, 1.5),
    minHeight: 40,
    textAlign: 'center',
    borderRadius: radius.m,
    borderWidth: 1,
    borderColor: 'white',
  }),
  textSettingContainer: { gap: 8, marginVertical: 8 },
  textSettingText: text(14),
  settingErrorText: text(12, { color: 'lightcoral' }),
  descriptionContainer: { flexDirection: 'row', gap: 8, marginVertical: 8 },
  descriptionText: text(14, { flex: 1, color: colour.muted }),
  infoContainer: { flexDirection: 'row', alignItems: 'center', gap: 6, marginTop: 6 },
  infoText: text(12, { flex: 1, color: colour.muted }),
  errorContainer: { flexDirection: 'row', alignItems: 'center', gap: 6, marginTop: 6 },
  errorText: text(12, { flex: 1, color: 'lightcoral' }),

  // Form fields
  inputGroup: { marginBottom: 24 },
  inputLabel: text(12, { fontWeight: '500', marginBottom: 8 }),
  textInput: field,
  textArea: { ...field, minHeight: 100, textAlignVertical: 'top' },

  // Search
  searchContainer: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    minHeight: 40,
    paddingHorizontal: 12,
    borderRadius: 12,
    borderWidth: 1,
    borderColor: line,
    backgroundColor: 'black',
  },
  searchInput: text(13, { flex: 1, minWidth: 0 }),

  // Pagination
  paginationRow: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center', gap: 5, paddingVertical: 8 },
  paginationButton: {
    minWidth: 35,
    minHeight: 35,
    justifyContent: 'center',
    borderRadius: radius.s,
    borderWidth: 1,
    borderColor: 'grey',
    backgroundColor: 'black',
  },
  paginationText: text(14, { textAlign: 'center' }),
  paginationEllipses: text(14, { alignSelf: 'center', paddingHorizontal: 4 }),
  paginationButtonSelected: { backgroundColor: '#47A6FF' },

  // Tags
  tagsContainer: { flexDirection: 'row', flexWrap: 'wrap', gap: 4 },
  tagPill: { paddingHorizontal: 8, paddingVertical: 2, borderRadius: 12, backgroundColor: 'rgba(255, 255, 255, 0.2)' },
  tagText: text(10),
});
