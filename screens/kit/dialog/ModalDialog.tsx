import { type ReactElement, type ReactNode, useId } from 'react';
import { Dialog } from 'react-aria-components/Dialog';
import { Modal, ModalOverlay } from 'react-aria-components/Modal';
import './dialog.css';

export type ModalDialogProps = {
  title: string;
  children: ReactNode;
  /** Called on Escape. Without it, people can only leave by the buttons inside. */
  onClose?: () => void;
  /** True when a press beside the dialog closes it too. */
  closesOutside?: boolean;
  /** The ids of elements that a screen reader reads after the title. */
  describedBy?: string;
  /**
   * The id of an element that becomes part of the dialog's name, as screen readers read that more
   * reliably than a description.
   */
  namedWith?: string;
};

/** A dialog over everything else, which keeps the focus for as long as it is drawn. */
export function ModalDialog(props: ModalDialogProps): ReactElement {
  const { title, children, onClose, closesOutside = false, describedBy, namedWith } = props;
  const heading = useId();
  return (
    <ModalOverlay
      className="backdrop"
      isOpen
      isDismissable={closesOutside}
      isKeyboardDismissDisabled={onClose === undefined}
      onOpenChange={(isOpen) => !isOpen && onClose?.()}
    >
      <Modal className="dialog__place">
        <Dialog
          className="dialog"
          {...(describedBy && { 'aria-describedby': describedBy })}
          aria-labelledby={namedWith ? `${heading} ${namedWith}` : heading}
        >
          <h2 id={heading}>{title}</h2>
          {children}
        </Dialog>
      </Modal>
    </ModalOverlay>
  );
}
