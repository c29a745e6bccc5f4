import { StyleSheet } from 'react-native';
import { outdoorColors as colors } from '../theme';
import { body, strong } from './type';

/** The frame that something is typed into or chosen in, with what stands above and beneath it. */
export const fieldStyles = StyleSheet.create({
  fieldWrap: { gap: 5 },
  fieldError: { ...strong(13, 0, '700'), color: colors.errorText },
  inputFrame: {
    alignItems: 'center',
    backgroundColor: colors.surface,
    borderColor: colors.borderSubtle,
    borderRadius: 10,
    borderWidth: 1,
    flexDirection: 'row',
    minHeight: 49,
  },
  inputFrameFocused: {
    borderColor: colors.focus,
    outlineColor: colors.focus,
    outlineStyle: 'solid',
    outlineWidth: 1,
  },
  inputFrameError: { borderColor: colors.errorText },
  input: {
    ...body(16),
    alignSelf: 'stretch',
    color: colors.text,
    flex: 1,
    minWidth: 0,
    /** The frame around it shows the focus. */
    outlineStyle: 'solid',
    outlineWidth: 0,
    paddingHorizontal: 12,
    paddingVertical: 10,
  },
  /** A light frame that opens or chooses something, while it is pressed. */
  dropdownPressed: { backgroundColor: colors.selectionSurface, borderColor: colors.primary },
});
